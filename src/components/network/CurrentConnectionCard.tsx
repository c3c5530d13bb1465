/*
 * Shows the current WiFi connection, or that there is none, with the buttons that fit the case.
 * The card itself chooses between the two and leaves the details to `Connection`, which turns the
 * raw reading into an icon, a name and lines of text. It keeps no state: all it shows follows from
 * the props, and presses go straight to the callbacks. The line with the Android version depends
 * on `capabilities` alone, so it also appears without a connection.
 */
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import type { WifiCapabilities, WifiConnectionInfo } from '../../services/network/NetworkConfigService';
import { getSignalQuality, levelToPercentage } from '../../services/network/wifiNetwork';
import { FittedText } from '../FittedText';
import { AdminButton } from './AdminButton';
import SignalStrengthIcon from './SignalStrengthIcon';

/**
 * Levels that are not listed fall back to their number: 28 gives "9 Pie", 29 gives "API 29".
 */
const ANDROID_VERSIONS: Readonly<Partial<Record<number, string>>> = {
  21: '5.0 Lollipop',
  22: '5.1 Lollipop',
  23: '6.0 Marshmallow',
  24: '7.0 Nougat',
  25: '7.1 Nougat',
  26: '8.0 Oreo',
  27: '8.1 Oreo',
  28: '9 Pie',
};

interface CurrentConnectionCardProps {
  /**
   * Null and a connection whose `isConnected` is false are shown alike, as no connection.
   */
  connection: WifiConnectionInfo | null;
  /**
   * While this is null, both the version line and the button to disconnect are left out.
   */
  capabilities: WifiCapabilities | null;
  /**
   * Leaving out a callback leaves out its button. This one also needs
   * `canConnectProgrammatically`.
   */
  onDisconnect?: () => void;
  /**
   * Serves two buttons: the settings while connected, and "Conectar" while not.
   */
  onOpenSettings?: () => void;
}

/** The network that the television is on now. */
export default function CurrentConnectionCard({
  connection,
  capabilities,
  onDisconnect,
  onOpenSettings,
}: CurrentConnectionCardProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.card}>
      <FittedText role="heading" style={styles.title}>
        Conexao Atual
      </FittedText>
      {connection?.isConnected ? (
        <>
          <Connection connection={connection} />
          <View style={styles.buttons}>
            {capabilities?.canConnectProgrammatically && onDisconnect ? (
              <AdminButton text="Desconectar" color={ADMIN_COLORS.DANGER} onPress={onDisconnect} />
            ) : null}
            {onOpenSettings ? (
              <AdminButton
                text="Configuracoes WiFi"
                color={ADMIN_COLORS.ACCENT_DARK}
                onPress={onOpenSettings}
              />
            ) : null}
          </View>
        </>
      ) : (
        <View style={styles.buttons}>
          <FittedText style={styles.missing}>Sem conexao WiFi</FittedText>
          {onOpenSettings ? (
            <AdminButton text="Conectar" color={ADMIN_COLORS.SUCCESS} onPress={onOpenSettings} />
          ) : null}
        </View>
      )}
      {capabilities ? (
        <FittedText style={styles.version}>
          {`Android ${getAndroidVersionName(capabilities.androidVersion)} | Controle Total`}
        </FittedText>
      ) : null}
    </View>
  );
}

/**
 * Also copes with a connection whose name can't be read: it shows a general title and a note in
 * place of the `ssid`, and still gives the address and band.
 */
function Connection({ connection }: { connection: WifiConnectionInfo }) {
  const { styles, iconSize } = useFittedStyles(createConnectionStyles);
  // The frequency is in MHz: 5180 reads "5GHz" and 2437 reads "2.4GHz". Zero or a missing value
  // drops that line.
  const { ssid, signalStrength, ip, frequency } = connection;
  // A missing strength ranks below every real level. `??` keeps a reading of 0, which `||` would
  // throw away.
  const level = signalStrength ?? -Infinity;
  // Without a name the percentage is left out of the text, though the icon is still drawn from the
  // level.
  const signal = ssid ? `Sinal: ${levelToPercentage(level)}% | ` : '';
  return (
    <View style={styles.row}>
      <SignalStrengthIcon quality={getSignalQuality(level)} size={iconSize} />
      <View style={styles.texts}>
        <FittedText numberOfLines={1} style={styles.name}>
          {ssid || 'Rede WiFi Conectada'}
        </FittedText>
        <FittedText style={styles.details}>{`${signal}IP: ${ip || 'N/A'}`}</FittedText>
        {frequency ? (
          <FittedText style={styles.details}>{frequency >= 5000 ? '5GHz' : '2.4GHz'}</FittedText>
        ) : null}
        {ssid ? null : (
          <FittedText style={[styles.details, styles.note]}>
            Nome da rede indisponivel (modo limitado)
          </FittedText>
        )}
      </View>
    </View>
  );
}

const getAndroidVersionName = (apiLevel: number): string => ANDROID_VERSIONS[apiLevel] ?? `API ${apiLevel}`;

function createStyles(fit: Fit) {
  return StyleSheet.create({
    card: {
      gap: fit(14),
      paddingVertical: fit(18),
      paddingHorizontal: fit(28),
      borderRadius: fit(24),
      backgroundColor: ADMIN_COLORS.BG_NAVY_2,
    },
    title: { color: ADMIN_COLORS.GRAY_100, fontSize: fit(32), lineHeight: fit(42) },
    buttons: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: fit(28) },
    missing: {
      color: ADMIN_COLORS.DANGER_SOFT,
      fontSize: fit(44),
      lineHeight: fit(58),
      fontWeight: 'bold',
    },
    version: {
      color: ADMIN_COLORS.GRAY_200,
      fontSize: fit(28),
      lineHeight: fit(36),
      textAlign: 'center',
    },
  });
}

/**
 * Returns the icon's size beside the styles because the icon takes it as a number, and both have
 * to be fitted to the screen in the same way.
 */
function createConnectionStyles(fit: Fit) {
  return {
    iconSize: fit(64),
    styles: StyleSheet.create({
      row: { flexDirection: 'row', alignItems: 'center', gap: fit(32) },
      texts: { flex: 1 },
      name: { color: ADMIN_COLORS.SUCCESS, fontSize: fit(46), lineHeight: fit(60), fontWeight: 'bold' },
      details: { color: ADMIN_COLORS.TEXT, fontSize: fit(34), lineHeight: fit(44) },
      note: { color: ADMIN_COLORS.TEXT_WARN, fontStyle: 'italic' },
    }),
  };
}
