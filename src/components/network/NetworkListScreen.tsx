/*
 * Shows a full-screen window in which a WiFi network can be picked, or the scan repeated. The
 * number of networks and `isScanning` together choose the body: rows, a wait message, or advice
 * with a button to try again. Results already there stay listed during a new scan, and only the
 * refresh button shows that it runs. Scanning, closing and joining are left to the callbacks. In
 * each of these cases a different element asks for the first focus, so that a remote control has
 * somewhere to start.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { UNCROPPED } from '../../constants/picture';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import type { WifiNetwork } from '../../services/network/wifiNetwork';
import { FittedText } from '../FittedText';
import { AdminButton } from './AdminButton';
import { AdminWindow } from './AdminWindow';
import { NetworkRows } from './NetworkRows';

/** More don't fit on the screen at once. */
const ROWS_WITHOUT_HINT = 5;

interface NetworkListScreenProps {
  /**
   * Hiding unmounts the window, so marks and focus start afresh and the entrance runs again at the
   * next opening.
   */
  visible: boolean;
  /** In the order in which they are listed. */
  networks: readonly WifiNetwork[];
  /**
   * While true, the refresh button shows a spinner and ignores presses, so a second scan can't be
   * started from it.
   */
  isScanning: boolean;
  onNetworkSelect: (network: WifiNetwork) => void;
  onClose: () => void;
  /**
   * Called by the refresh button in the header and, when a finished scan found nothing, by the one
   * in the body.
   */
  onRefresh: () => void;
}

/** The networks of the last scan, to join one of them. */
export default function NetworkListScreen({ visible, ...list }: NetworkListScreenProps) {
  // The condition stands out here so that the hooks of `NetworkList` and of its window run only
  // while it is shown.
  return visible ? <NetworkList {...list} /> : null;
}

function NetworkList({
  networks,
  isScanning,
  onNetworkSelect,
  onClose,
  onRefresh,
}: Omit<NetworkListScreenProps, 'visible'>) {
  const styles = useFittedStyles(createStyles);
  // With networks, the rows claim the first focus. With none, it goes to "Voltar" during a scan,
  // as the refresh button rests, and to "Tentar Novamente" after it. A change to these conditions
  // must leave one claimant in each case. Six networks give the title "Redes Disponiveis (6)" and
  // the hint below; five give no hint.
  const { length: count } = networks;
  return (
    <AdminWindow label="Redes Disponiveis" entrance="slide" style={styles.screen}>
      <View style={UNCROPPED}>
        <View style={styles.header}>
          <AdminButton
            text="← Voltar"
            label="Voltar"
            hasTVPreferredFocus={count === 0 && isScanning}
            onPress={onClose}
          />
          <FittedText role="heading" style={styles.title}>
            {`Redes Disponiveis${count > 0 ? ` (${count})` : ''}`}
          </FittedText>
          <AdminButton
            text="🔄 Atualizar"
            label={isScanning ? 'Buscando...' : 'Atualizar lista'}
            isBusy={isScanning}
            isResting={isScanning}
            onPress={onRefresh}
            style={styles.refresh}
          />
        </View>
        {count > 0 ? (
          // Another number of networks is another list: it begins at its top again.
          <NetworkRows key={count} networks={networks} onNetworkSelect={onNetworkSelect} />
        ) : (
          <View style={styles.empty}>
            {isScanning ? (
              <>
                <ActivityIndicator size="large" color={ADMIN_COLORS.ACCENT_LIGHT} />
                <FittedText style={styles.message}>Buscando redes WiFi...</FittedText>
                <FittedText style={styles.advice}>Isso pode levar alguns segundos</FittedText>
              </>
            ) : (
              <>
                <FittedText style={styles.sign}>📡</FittedText>
                <FittedText style={styles.message}>Nenhuma rede encontrada</FittedText>
                <FittedText style={styles.advice}>
                  Verifique se o WiFi esta ativado e se as permissoes de localizacao estao habilitadas
                </FittedText>
                <AdminButton
                  text="🔄 Tentar Novamente"
                  color={ADMIN_COLORS.ACCENT_DARK}
                  hasTVPreferredFocus
                  onPress={onRefresh}
                />
              </>
            )}
          </View>
        )}
        {count > ROWS_WITHOUT_HINT ? (
          <FittedText style={styles.hint}>Use ▲▼ para navegar entre as redes</FittedText>
        ) : null}
      </View>
    </AdminWindow>
  );
}

/**
 * The title may shrink, so a long one gives way to the buttons. The minimum width of `refresh`
 * keeps the header steady when the spinner takes the place of the text. `empty` fills the height
 * that the header leaves, which centres its message.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: { backgroundColor: ADMIN_COLORS.BG_DEEP },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      gap: fit(32),
      padding: fit(36),
      backgroundColor: ADMIN_COLORS.BG_NAVY_1,
    },
    title: {
      flexShrink: 1,
      color: ADMIN_COLORS.TEXT,
      fontSize: fit(48),
      lineHeight: fit(62),
      fontWeight: 'bold',
    },
    refresh: { minWidth: fit(320) },
    empty: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: fit(28), padding: fit(60) },
    sign: { color: ADMIN_COLORS.TEXT, fontSize: fit(110), lineHeight: fit(140) },
    message: { color: ADMIN_COLORS.TEXT, fontSize: fit(46), lineHeight: fit(60), fontWeight: 'bold' },
    advice: {
      color: ADMIN_COLORS.GRAY_100,
      fontSize: fit(36),
      lineHeight: fit(50),
      textAlign: 'center',
    },
    hint: {
      padding: fit(18),
      color: ADMIN_COLORS.GRAY_100,
      backgroundColor: ADMIN_COLORS.BG_NAVY_1,
      fontSize: fit(32),
      lineHeight: fit(44),
      textAlign: 'center',
    },
  });
}
