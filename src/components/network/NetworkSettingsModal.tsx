/*
 * Draws the network settings as windows over one shared store: a main panel, the network list that
 * replaces it, and a password dialog on top of the list. The store decides which of them stand;
 * buttons and keys call its actions, and the changed state comes back through the selectors.
 * Nothing below the entry component is mounted while the settings are closed, so key handling, the
 * location listener and local state begin anew at each opening. One error text in the store feeds
 * both the banner and the dialog.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import {
  LOCATION_OFF,
  selectCapabilities,
  selectCurrentConnection,
  selectError,
  selectHasLocationPermission,
  selectIsConnecting,
  selectIsFeatureAvailable,
  selectIsNetworkListVisible,
  selectIsPasswordDialogVisible,
  selectIsScanning,
  selectIsVisible,
  selectNetworks,
  selectPasswordInput,
  selectSelectedNetwork,
  useNetworkSettingsStore,
} from '../../stores/networkSettingsStore';
import { FittedText } from '../FittedText';
import { FocusList } from '../FocusList';
import { usePanelKeys } from '../remoteControl/usePanelKeys';
import { AdminButton } from './AdminButton';
import { AdminWindow } from './AdminWindow';
import CurrentConnectionCard from './CurrentConnectionCard';
import NetworkListScreen from './NetworkListScreen';
import PasswordDialog from './PasswordDialog';
import { useLocationServiceListener } from './useLocationServiceListener';

/**
 * Reads the store without subscribing to it, so taking actions from it makes no component render
 * again. State that is drawn has to come through a selector instead, or it would go stale.
 */
const actions = () => useNetworkSettingsStore.getState();

/** By which whoever stands before the television, with nothing but its remote control, brings it into a network. */
export default function NetworkSettingsModal() {
  return useNetworkSettingsStore(selectIsVisible) ? <OpenSettings /> : null;
}

/**
 * Holds the two hooks that must outlive a change of windows: the panel goes away under the list,
 * but keys and returns from the settings still need an answer.
 */
function OpenSettings() {
  const isFeatureAvailable = useNetworkSettingsStore(selectIsFeatureAvailable);
  const isListVisible = useNetworkSettingsStore(selectIsNetworkListVisible);
  const isDialogVisible = useNetworkSettingsStore(selectIsPasswordDialogVisible);
  const isConnecting = useNetworkSettingsStore(selectIsConnecting);
  const error = useNetworkSettingsStore(selectError);
  // Handed on as a sign of somebody's presence: each typed letter changes it, which puts off
  // onForgotten.
  const passwordInput = useNetworkSettingsStore(selectPasswordInput);
  const { closeModal, hideNetworkList, cancelSelection, scanNetworks, clearError } = actions();

  usePanelKeys({
    isBusy: isConnecting,
    activity: passwordInput,
    // Closes the topmost window only. The dialog is asked about first because the list is still
    // visible beneath it; in the other order Back would take the list away from under an open
    // dialog.
    onBack: () => {
      if (isDialogVisible) cancelSelection();
      else if (isListVisible) hideNetworkList();
      else closeModal();
    },
    // Takes the list and the panel away together, where onBack takes one window for each press.
    onForgotten: () => {
      hideNetworkList();
      closeModal();
    },
  });
  // isVisible is constantly true, because this component exists only while the settings are open;
  // closing them unmounts it and ends the subscription.
  useLocationServiceListener({ isVisible: true, error, onRetry: scanNetworks, onClearError: clearError });

  return (
    <>
      {/* Under the list, which covers it, it could only draw the focus to where nobody sees it. */}
      {isListVisible ? null : <Panel />}
      {isFeatureAvailable ? (
        <>
          <List visible={isListVisible} isCovered={isDialogVisible} />
          <Dialog visible={isDialogVisible} />
        </>
      ) : null}
    </>
  );
}

/**
 * Leaves the tree while the list is shown and is mounted anew afterwards, so the button that opens
 * the list asks for the focus again.
 */
function Panel() {
  const styles = useFittedStyles(createStyles);
  const capabilities = useNetworkSettingsStore(selectCapabilities);
  const connection = useNetworkSettingsStore(selectCurrentConnection);
  // Only the number is drawn: 2 networks put "(2)" behind the button's text, and 0 leaves the
  // brackets out.
  const { length: count } = useNetworkSettingsStore(selectNetworks);
  const { closeModal, showNetworkList, openWifiSettings, disconnect } = actions();
  const openSettings = () => void openWifiSettings();
  // Serves the card and the Desconectar button. That button appears only with a connection in use
  // and capabilities that allow joining from here; while either is null it stays away.
  const leaveNetwork = () => void disconnect();
  return (
    <AdminWindow label="Configuracoes de Rede" entrance="fade" style={styles.backdrop}>
      <View style={styles.panel}>
        <View style={styles.header}>
          <FittedText role="heading" style={styles.title}>
            Configuracoes de Rede
          </FittedText>
          <AdminButton
            text="✕"
            label="Fechar"
            onPress={closeModal}
            style={styles.close}
            focusedStyle={styles.focusedClose}
          />
        </View>
        <ErrorBanner />
        <FocusList bounces={false} overScrollMode="never" contentContainerStyle={styles.content}>
          <CurrentConnectionCard
            connection={connection}
            capabilities={capabilities}
            onDisconnect={leaveNetwork}
            onOpenSettings={openSettings}
          />
          <AdminButton
            text={`📡 Ver Redes Disponiveis${count > 0 ? ` (${count})` : ''}`}
            label="Ver redes disponíveis"
            hint="Abre a lista completa de redes WiFi"
            color={ADMIN_COLORS.ACCENT_DARK}
            hasTVPreferredFocus
            onPress={showNetworkList}
          />
          <AdminButton
            text="🔧 Configuracoes do Sistema"
            label="Configurações WiFi do sistema"
            onPress={openSettings}
          />
          {connection?.isConnected && capabilities?.canConnectProgrammatically ? (
            <AdminButton
              text="❌ Desconectar"
              label="Desconectar da rede atual"
              color={ADMIN_COLORS.DANGER}
              onPress={leaveNetwork}
            />
          ) : null}
        </FocusList>
        <FittedText style={styles.footer}>Android 9 (Pie) ou anterior - Controle total disponivel</FittedText>
      </View>
    </AdminWindow>
  );
}

/**
 * Distinguishes three cases. LOCATION_OFF gets its own text and a button to the location settings;
 * another error without the location permission shows its text and a button to the app's own
 * settings; another error with the permission shows the text alone.
 */
function ErrorBanner() {
  const styles = useFittedStyles(createStyles);
  const error = useNetworkSettingsStore(selectError);
  const hasPermission = useNetworkSettingsStore(selectHasLocationPermission);
  const isFeatureAvailable = useNetworkSettingsStore(selectIsFeatureAvailable);
  if (!error || !isFeatureAvailable) return null;
  const { openLocationSettings, openOwnSettings } = actions();
  const isLocationOff = error === LOCATION_OFF;
  return (
    <View role="alert" style={styles.banner}>
      <FittedText style={styles.bannerText}>
        {isLocationOff ? 'Servico de Localizacao desligado. Ligue nas Configuracoes do Android.' : error}
      </FittedText>
      {isLocationOff ? (
        <AdminButton text="Abrir Config. Localizacao" onPress={() => void openLocationSettings()} />
      ) : null}
      {!isLocationOff && !hasPermission ? (
        <AdminButton text="Abrir Permissoes" onPress={() => void openOwnSettings()} />
      ) : null}
    </View>
  );
}

function List({ visible, isCovered }: { visible: boolean; isCovered: boolean }) {
  const { selectNetwork, hideNetworkList, scanNetworks } = actions();
  const networks = useNetworkSettingsStore(selectNetworks);
  const isScanning = useNetworkSettingsStore(selectIsScanning);
  const isConnecting = useNetworkSettingsStore(selectIsConnecting);
  // Follows the store only while no dialog covers the list. If a scan finds a third network while
  // somebody types a password, the list keeps its two rows, and the third appears once the dialog
  // closes. Setting state during rendering is allowed here because the comparison ends it: React
  // renders again at once, and by then both are the same array.
  const [shown, setShown] = useState(networks);
  // The row that the dialog is about stays in its place: the focus comes back to it.
  if (!isCovered && shown !== networks) setShown(networks);
  return (
    <NetworkListScreen
      visible={visible}
      networks={shown}
      // An open network is joined without a dialog: nothing else tells that the press has counted.
      isScanning={isScanning || isConnecting}
      onNetworkSelect={selectNetwork}
      onClose={hideNetworkList}
      onRefresh={() => void scanNetworks()}
    />
  );
}

function Dialog({ visible }: { visible: boolean }) {
  const { setPasswordInput, confirmConnection, cancelSelection, openWifiSettings } = actions();
  // An unknown connection, null, isn't taken for a lost one: only isConnected === false makes the
  // dialog offline, which adds the way to the system's settings beside an error.
  const connection = useNetworkSettingsStore(selectCurrentConnection);
  return (
    <PasswordDialog
      visible={visible}
      network={useNetworkSettingsStore(selectSelectedNetwork)}
      password={useNetworkSettingsStore(selectPasswordInput)}
      isConnecting={useNetworkSettingsStore(selectIsConnecting)}
      capabilities={useNetworkSettingsStore(selectCapabilities)}
      error={useNetworkSettingsStore(selectError)}
      isOffline={connection?.isConnected === false}
      onPasswordChange={setPasswordInput}
      onConfirm={() => void confirmConnection()}
      onCancel={cancelSelection}
      onOpenSettings={() => void openWifiSettings()}
    />
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    backdrop: { alignItems: 'center', justifyContent: 'center', backgroundColor: ADMIN_COLORS.SCRIM },
    panel: {
      width: '90%',
      maxHeight: '85%',
      borderRadius: fit(28),
      overflow: 'hidden',
      backgroundColor: ADMIN_COLORS.BG_NAVY_1,
    },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      paddingVertical: fit(20),
      paddingHorizontal: fit(64),
    },
    title: { color: ADMIN_COLORS.TEXT, fontSize: fit(52), lineHeight: fit(66), fontWeight: 'bold' },
    close: { width: fit(84), paddingHorizontal: 0, borderRadius: fit(42) },
    focusedClose: { backgroundColor: ADMIN_COLORS.DANGER },
    banner: {
      alignItems: 'center',
      gap: fit(16),
      padding: fit(20),
      backgroundColor: ADMIN_COLORS.DANGER,
    },
    bannerText: {
      color: ADMIN_COLORS.TEXT,
      fontSize: fit(36),
      lineHeight: fit(48),
      fontWeight: 'bold',
      textAlign: 'center',
    },
    content: { gap: fit(16), paddingVertical: fit(18), paddingHorizontal: fit(64) },
    footer: {
      padding: fit(10),
      color: ADMIN_COLORS.GRAY_200,
      fontSize: fit(28),
      lineHeight: fit(36),
      textAlign: 'center',
    },
  });
}
