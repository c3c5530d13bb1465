/*
 * Shows one of two forms for a chosen network: a password field where the app can join networks
 * itself, or a pointer to the system's settings where it can't. The password, the error and the
 * running attempt belong to the caller and come in as props; the form keeps nothing but two flags
 * about the focus. As nothing is drawn while the dialog is hidden, each opening mounts a fresh
 * form, with the flags reset and the field asking for the focus.
 */
import { useState } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import type { WifiCapabilities } from '../../services/network/NetworkConfigService';
import type { WifiNetwork } from '../../services/network/wifiNetwork';
import { FittedText } from '../FittedText';
import { AdminButton } from './AdminButton';
import { AdminWindow } from './AdminWindow';

interface PasswordDialogProps {
  visible: boolean;
  network: WifiNetwork | null;
  password: string;
  isConnecting: boolean;
  /**
   * While this is null, the dialog shows the pointer to the system's settings, as if joining from
   * here were impossible.
   */
  capabilities: WifiCapabilities | null;
  /**
   * Drawn under the field. The button to the system's settings needs this and isOffline together.
   */
  error: string | null;
  /** The television has no network any more: the system's settings are the other way out. */
  isOffline?: boolean;
  onPasswordChange: (text: string) => void;
  onConfirm: () => void;
  onCancel: () => void;
  onOpenSettings: () => void;
}

export default function PasswordDialog({ visible, network, ...dialog }: PasswordDialogProps) {
  const styles = useFittedStyles(createStyles);
  // visible alone isn't enough, since the name below is read from network.
  if (!visible || !network) return null;
  return (
    <AdminWindow label="Conectar a Rede" entrance="fade" style={styles.backdrop}>
      <View style={styles.dialog}>
        <FittedText role="heading" style={styles.title}>
          Conectar a Rede
        </FittedText>
        <FittedText numberOfLines={1} style={styles.name}>
          {network.SSID}
        </FittedText>
        {dialog.capabilities?.canConnectProgrammatically ? <Entry {...dialog} /> : <Redirect {...dialog} />}
      </View>
    </AdminWindow>
  );
}

/**
 * Both forms take the same props, so the dialog can hand them on whole; Redirect picks just two of
 * them.
 */
type FormProps = Omit<PasswordDialogProps, 'visible' | 'network'>;

function Entry({
  password,
  isConnecting,
  error,
  isOffline = false,
  onPasswordChange,
  onConfirm,
  onCancel,
  onOpenSettings,
}: FormProps) {
  const styles = useFittedStyles(createStyles);
  const [isFocused, setFocused] = useState(false);
  /** Android takes the focus from a field whose keyboard says "done", and gives it to the first control on the screen. */
  const [isTyped, setTyped] = useState(false);
  return (
    <>
      <FittedText style={styles.text}>Senha:</FittedText>
      <TextInput
        autoFocus
        aria-label="Senha"
        value={password}
        onChangeText={(text) => {
          // Takes the focus request back with the next letter. Only so does the following "done"
          // switch it from false to true again and bring the focus to Conectar a second time.
          setTyped(false);
          onPasswordChange(text);
        }}
        onSubmitEditing={() => setTyped(true)}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        readOnly={isConnecting}
        secureTextEntry
        autoCapitalize="none"
        autoCorrect={false}
        placeholder="Digite a senha do WiFi"
        placeholderTextColor={ADMIN_COLORS.GRAY_300}
        style={[styles.field, isFocused && styles.focusedField]}
      />
      {error ? <FittedText style={styles.error}>{error}</FittedText> : null}
      <View style={styles.buttons}>
        <AdminButton text="Cancelar" isResting={isConnecting} onPress={onCancel} style={styles.button} />
        <AdminButton
          text="Conectar"
          color={ADMIN_COLORS.ACCENT_DARK}
          isBusy={isConnecting}
          isResting={isConnecting}
          hasTVPreferredFocus={isTyped}
          onPress={() => {
            // An empty password ends the press without a word. Nothing is trimmed, so a single
            // space counts as a password and goes on to onConfirm.
            if (password !== '') onConfirm();
          }}
          style={styles.button}
        />
      </View>
      {error && isOffline ? <AdminButton text="Abrir Configuracoes" onPress={onOpenSettings} /> : null}
    </>
  );
}

/**
 * Has no field to focus, so the button to the settings asks for the focus itself.
 */
function Redirect({ onCancel, onOpenSettings }: FormProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <>
      <FittedText style={styles.text}>
        No Android 10 ou superior, a conexao deve ser feita nas configuracoes do sistema.
      </FittedText>
      <FittedText style={styles.small}>Voce sera redirecionado para as configuracoes de WiFi.</FittedText>
      <View style={styles.buttons}>
        <AdminButton text="Cancelar" onPress={onCancel} style={styles.button} />
        <AdminButton
          text="Abrir Configuracoes"
          color={ADMIN_COLORS.ACCENT_DARK}
          hasTVPreferredFocus
          onPress={onOpenSettings}
          style={styles.button}
        />
      </View>
    </>
  );
}

/**
 * The focus ring is an outline that grows from 0 to fit(8). Outlines take no room in the layout,
 * so the text in the field and the rows around it don't move when the focus comes or goes.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    backdrop: { alignItems: 'center', justifyContent: 'center', backgroundColor: ADMIN_COLORS.SCRIM_SOFT },
    dialog: {
      width: '90%',
      maxWidth: fit(1400),
      gap: fit(24),
      padding: fit(48),
      borderRadius: fit(28),
      backgroundColor: ADMIN_COLORS.BG_NAVY_1,
    },
    title: {
      color: ADMIN_COLORS.TEXT,
      fontSize: fit(48),
      lineHeight: fit(62),
      fontWeight: 'bold',
      textAlign: 'center',
    },
    name: {
      color: ADMIN_COLORS.ACCENT_LIGHT,
      fontSize: fit(44),
      lineHeight: fit(58),
      fontWeight: 'bold',
      textAlign: 'center',
    },
    text: { color: ADMIN_COLORS.TEXT, fontSize: fit(36), lineHeight: fit(50) },
    small: { color: ADMIN_COLORS.GRAY_100, fontSize: fit(32), lineHeight: fit(44) },
    field: {
      minHeight: fit(96),
      paddingHorizontal: fit(28),
      borderWidth: fit(4),
      borderRadius: fit(16),
      borderColor: ADMIN_COLORS.GRAY_300,
      outlineStyle: 'solid',
      outlineColor: ADMIN_COLORS.ACCENT_LIGHT,
      outlineOffset: fit(6),
      outlineWidth: 0,
      color: ADMIN_COLORS.TEXT,
      backgroundColor: ADMIN_COLORS.BG_DEEPEST,
      fontSize: fit(42),
    },
    focusedField: { outlineWidth: fit(8) },
    error: {
      color: ADMIN_COLORS.DANGER_SOFT,
      fontSize: fit(34),
      lineHeight: fit(46),
      textAlign: 'center',
    },
    buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: fit(32) },
    button: { flexGrow: 1 },
  });
}
