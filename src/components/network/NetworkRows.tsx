/*
 * Lists networks as focusable rows and reports the one that is pressed. Two identities are kept
 * apart: `marked` follows the focus and decides which row is highlighted, while `preferred`
 * changes only on a press and decides which row asks for the focus. Both begin at the first
 * network, and both are compared with the identity of each row, so they survive a new order of the
 * list. The rows hold no state of their own; focus and presses go up to the list.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { getLogger } from '../../services/logging/getLogger';
import type { WifiNetwork } from '../../services/network/wifiNetwork';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';
import { FocusList } from '../FocusList';
import SignalStrengthIcon from './SignalStrengthIcon';

const log = getLogger('network-list-screen');

/**
 * Must differ between rows, as it is also their React key. Without a `BSSID` the position steps
 * in: "Casa" at index 2 becomes "network-2-Casa", and such a row changes its identity when it
 * moves.
 */
const identityOf = ({ BSSID, SSID }: WifiNetwork, index: number) => `network-${BSSID || index}-${SSID}`;

interface NetworkRowsProps {
  /**
   * May be empty: both states are then undefined and there is no row to match them.
   */
  networks: readonly WifiNetwork[];
  onNetworkSelect: (network: WifiNetwork) => void;
}

export function NetworkRows({ networks, onNetworkSelect }: NetworkRowsProps) {
  const styles = useFittedStyles(createListStyles);
  // Not whatever comes first after a new scan: the focus must not move under the thumb that is about to press OK. After
  // the dialog it comes back to the network that the dialog was about.
  const [preferred, setPreferred] = useState(() => networks[0] && identityOf(networks[0], 0));
  // Also while the focus is on the buttons above: whoever comes back finds the place again.
  const [marked, setMarked] = useState(preferred);
  return (
    <FocusList style={styles.list} contentContainerStyle={styles.rows}>
      {networks.map((network, index) => {
        // Worked out once per row, so that the key, the mark and the preferred focus can't
        // disagree.
        const identity = identityOf(network, index);
        return (
          <NetworkRow
            key={identity}
            network={network}
            isMarked={identity === marked}
            hasTVPreferredFocus={identity === preferred}
            onFocus={() => setMarked(identity)}
            onPress={() => {
              log.info('Network selected', { SSID: network.SSID });
              // Set before the network is handed on, so this row is already the preferred one when
              // the focus comes back to the list.
              setPreferred(identity);
              onNetworkSelect(network);
            }}
          />
        );
      })}
    </FocusList>
  );
}

interface NetworkRowProps {
  network: WifiNetwork;
  isMarked: boolean;
  hasTVPreferredFocus: boolean;
  onFocus: () => void;
  onPress: () => void;
}

/**
 * `control` carries the focus wish and both handlers to the button untouched; only `isMarked` is
 * used here, for the looks.
 */
function NetworkRow({ network, isMarked, ...control }: NetworkRowProps) {
  const { styles, iconSize } = useFittedStyles(createRowStyles);
  const { SSID, signalPercentage, signalQuality, band, isSecure, isConnected } = network;
  // One sentence for screen readers, such as "Rede Casa, 70% de sinal, conectado, protegida". The
  // middle part is spread from a list so that it leaves no empty place between commas when not
  // connected.
  const label = [
    `Rede ${SSID}`,
    `${signalPercentage}% de sinal`,
    ...(isConnected ? ['conectado'] : []),
    isSecure ? 'protegida' : 'aberta',
  ].join(', ');
  // Later styles win: a row that is both connected and marked takes the colours of the mark, and
  // its badge still tells that it is connected.
  return (
    <FocusableButton
      {...control}
      label={label}
      style={[styles.row, isConnected && styles.connected, isMarked && styles.highlighted]}
    >
      <SignalStrengthIcon quality={signalQuality} size={iconSize} isSecure={isSecure} />
      <View style={styles.texts}>
        <View style={styles.title}>
          <FittedText
            numberOfLines={1}
            style={[styles.name, isConnected && styles.connectedName, isMarked && styles.highlightedName]}
          >
            {SSID}
          </FittedText>
          {isConnected ? <FittedText style={styles.badge}>Conectado</FittedText> : null}
        </View>
        <FittedText style={styles.details}>
          {`${signalPercentage}% | ${band} | ${isSecure ? '🔒 Protegida' : 'Aberta'}`}
        </FittedText>
      </View>
      <FittedText style={[styles.name, isMarked && styles.highlightedName]}>▸</FittedText>
    </FocusableButton>
  );
}

/**
 * Kept apart from the styles of the rows, since the list needs them once and each row fetches its
 * own.
 */
function createListStyles(fit: Fit) {
  return StyleSheet.create({
    list: { flex: 1 },
    rows: { gap: fit(24), paddingVertical: fit(28), paddingHorizontal: fit(60) },
  });
}

/**
 * The minimum height keeps rows even. The highlight doubles the border from 3 to 6 before fitting,
 * so the mark shows by more than its colour.
 */
function createRowStyles(fit: Fit) {
  return {
    iconSize: fit(72),
    styles: StyleSheet.create({
      row: {
        minHeight: fit(150),
        gap: fit(36),
        paddingVertical: fit(20),
        paddingHorizontal: fit(36),
        borderWidth: fit(3),
        borderColor: ADMIN_COLORS.GRAY_800,
        backgroundColor: ADMIN_COLORS.BG_NAVY_2,
        outlineColor: ADMIN_COLORS.ACCENT_LIGHT,
      },
      connected: { borderColor: ADMIN_COLORS.SUCCESS, backgroundColor: ADMIN_COLORS.SURFACE_SUCCESS },
      highlighted: {
        borderWidth: fit(6),
        borderColor: ADMIN_COLORS.ACCENT_LIGHT,
        backgroundColor: ADMIN_COLORS.SURFACE_NAVY_ALT,
      },
      texts: { flex: 1 },
      title: { flexDirection: 'row', alignItems: 'center', gap: fit(24) },
      name: {
        flexShrink: 1,
        color: ADMIN_COLORS.TEXT,
        fontSize: fit(44),
        lineHeight: fit(58),
        fontWeight: 'bold',
      },
      connectedName: { color: ADMIN_COLORS.SUCCESS },
      highlightedName: { color: ADMIN_COLORS.ACCENT_LIGHT },
      badge: {
        paddingHorizontal: fit(18),
        borderRadius: fit(12),
        color: ADMIN_COLORS.BG_DEEPEST,
        backgroundColor: ADMIN_COLORS.SUCCESS,
        fontSize: fit(28),
        lineHeight: fit(42),
        fontWeight: 'bold',
      },
      details: { color: ADMIN_COLORS.GRAY_100, fontSize: fit(34), lineHeight: fit(46) },
    }),
  };
}
