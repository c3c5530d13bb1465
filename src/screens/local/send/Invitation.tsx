/*
 * Draws what somebody needs to connect a phone: a QR code with the address, the access code, and a
 * line that tells how far the connection has come. It keeps no state of its own: the parent passes
 * in each change and decides what cancelling does. `Step` draws the numbered rows, and both
 * components take their sizes from the same `createStyles`.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { FittedText } from '../../../components/FittedText';
import { PLAYER_COLORS } from '../../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../../hooks/useFittedStyles';
import type { AccessCode } from '../../../services/localUpload/localUploadAccessCode';
import { FocusButton } from '../FocusButton';
import { QrCode } from './QrCode';

interface InvitationProps {
  url: string;
  /**
   * `display` is what is drawn, while the label for screen readers puts spaces between the
   * characters of `code`, so that they are read one by one.
   */
  accessCode: AccessCode;
  /**
   * Not shown once `isConnected` is true, as the status line then speaks of the file instead.
   */
  attemptsLeft: number;
  /** The phone has given the right code. */
  isConnected: boolean;
  /**
   * 1 has a sentence of its own, other numbers get the plural. `SendFromPhoneScreen` shows a
   * notice instead of this view when it is 0.
   */
  remainingSlots: number;
  onCancel: () => void;
}

/** A longer address has more squares, which stay large enough all the same. */
const LONG_URL = 24;

/** Where the phone has to go, and what it has to say there. */
export function Invitation(props: InvitationProps) {
  const { url, accessCode, attemptsLeft, isConnected, remainingSlots, onCancel } = props;
  const styles = useFittedStyles(createStyles);
  const { width } = url.length > LONG_URL ? styles.smallCode : styles.largeCode;
  return (
    <>
      <FittedText role="heading" style={styles.title}>
        Enviar do celular
      </FittedText>
      <FittedText style={styles.slots}>
        {remainingSlots === 1 ? 'Resta 1 espaço na playlist' : `Restam ${remainingSlots} espaços na playlist`}
      </FittedText>
      <View style={styles.columns}>
        <View style={styles.panel}>
          <QrCode text={url} size={width} />
        </View>
        <View style={styles.steps}>
          <Step number={1} text="Conecte o celular à mesma rede Wi-Fi da TV" />
          <Step number={2} text="Aponte a câmera para o QR code ou digite o endereço">
            <FittedText style={styles.address}>{url.replace(/^https?:\/\//, '')}</FittedText>
          </Step>
          <Step number={3} text="Informe o código abaixo no celular">
            <FittedText
              aria-label={`Código de acesso: ${[...accessCode.code].join(' ')}`}
              style={styles.code}
            >
              {accessCode.display}
            </FittedText>
          </Step>
        </View>
      </View>
      <FittedText style={[styles.status, isConnected && styles.connected]}>
        {isConnected
          ? 'Celular conectado — aguardando o arquivo…'
          : `Aguardando conexão · ${attemptsLeft} tentativa(s) restante(s)`}
      </FittedText>
      <FittedText style={styles.hint}>
        O código vale para um único envio e expira em alguns minutos.
      </FittedText>
      <FocusButton text="Cancelar" hasInitialFocus onPress={onCancel} />
    </>
  );
}

/**
 * Children stand below the text in the same column, which keeps the address and the access code in
 * line with their instructions. The first step has none.
 */
function Step({ number, text, children }: { number: number; text: string; children?: ReactNode }) {
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.step}>
      <View style={styles.badge}>
        <FittedText style={styles.number}>{number}</FittedText>
      </View>
      <View style={styles.stepText}>
        <FittedText style={styles.text}>{text}</FittedText>
        {children}
      </View>
    </View>
  );
}

/**
 * Side by side, the code (440), the gap (48) and the steps (960) need about 1450 units, plus the
 * light frame that `QrCode` adds; with less room `columns` wraps. The badge is a circle because
 * its radius of 28 is half of its side of 56, so the two have to change together.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    title: { color: PLAYER_COLORS.TITLE, fontSize: fit(60), lineHeight: fit(74), fontWeight: 'bold' },
    slots: { color: PLAYER_COLORS.SUBTITLE, fontSize: fit(34), lineHeight: fit(46) },
    // Upright they stand one above the other.
    columns: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      justifyContent: 'center',
      gap: fit(48),
    },
    panel: { borderRadius: fit(24), overflow: 'hidden' },
    smallCode: { width: fit(400) },
    largeCode: { width: fit(440) },
    steps: { width: fit(960), gap: fit(28) },
    step: { flexDirection: 'row', gap: fit(24) },
    stepText: { flex: 1 },
    badge: {
      width: fit(56),
      height: fit(56),
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: fit(28),
      backgroundColor: PLAYER_COLORS.BRAND,
    },
    number: { color: PLAYER_COLORS.BACKDROP, fontSize: fit(32), lineHeight: fit(42), fontWeight: 'bold' },
    text: { color: PLAYER_COLORS.TITLE, fontSize: fit(36), lineHeight: fit(50) },
    address: { color: PLAYER_COLORS.BRAND, fontSize: fit(44), lineHeight: fit(60), fontWeight: 'bold' },
    code: {
      color: PLAYER_COLORS.TITLE,
      fontSize: fit(110),
      lineHeight: fit(130),
      fontWeight: 'bold',
      letterSpacing: fit(8),
    },
    status: { color: PLAYER_COLORS.SUBTITLE, fontSize: fit(36), lineHeight: fit(50) },
    connected: { color: PLAYER_COLORS.BRAND, fontWeight: 'bold' },
    hint: { color: PLAYER_COLORS.HINT, fontSize: fit(30), lineHeight: fit(42) },
  });
}
