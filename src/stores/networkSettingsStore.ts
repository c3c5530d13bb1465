import { create } from 'zustand';

import { errorText } from '../lib/errorText';
import { guarded } from '../lib/guarded';
import { getLogger } from '../services/logging/getLogger';
import {
  NetworkConfigService as service,
  type WifiCapabilities,
  type WifiConnectionInfo,
  type WifiConnectResult,
} from '../services/network/NetworkConfigService';
import { detectNetworkFeature } from '../services/network/networkFeatureDetection';
import type { WifiNetwork } from '../services/network/wifiNetwork';

const log = getLogger('network-settings-store');

export interface NetworkSettingsState {
  isVisible: boolean;
  isScanning: boolean;
  isConnecting: boolean;
  /** The strongest first. */
  networks: readonly WifiNetwork[];
  currentConnection: WifiConnectionInfo | null;
  capabilities: WifiCapabilities | null;
  error: string | null;
  selectedNetwork: WifiNetwork | null;
  passwordInput: string;
  isPasswordDialogVisible: boolean;
  isFeatureAvailable: boolean;
  isFeatureDetected: boolean;
  featureUnavailableReason: string | null;
  hasLocationPermission: boolean;
  isRequestingPermission: boolean;
  isNetworkListVisible: boolean;
}

/** None of them rejects: what the person before the screen must know stands in `error`. */
interface NetworkSettingsActions {
  detectFeature: () => Promise<void>;
  checkLocationPermission: () => Promise<void>;
  requestLocationPermission: () => Promise<boolean>;
  /** Shows the panel where the player may steer the WiFi itself, and the system's own settings elsewhere. */
  openModal: () => Promise<void>;
  closeModal: () => void;
  scanNetworks: () => Promise<void>;
  refreshConnection: () => Promise<void>;
  connectToNetwork: (ssid: string, password: string, isHidden?: boolean) => Promise<WifiConnectResult>;
  openWifiSettings: () => Promise<boolean>;
  openLocationSettings: () => Promise<boolean>;
  openOwnSettings: () => Promise<boolean>;
  toggleWifi: (enabled: boolean) => Promise<boolean>;
  disconnect: () => Promise<boolean>;
  selectNetwork: (network: WifiNetwork) => void;
  cancelSelection: () => void;
  setPasswordInput: (text: string) => void;
  confirmConnection: () => Promise<void>;
  clearError: () => void;
  showNetworkList: () => void;
  hideNetworkList: () => void;
  reset: () => void;
}

export type NetworkSettingsStore = NetworkSettingsState & NetworkSettingsActions;

const INITIAL: NetworkSettingsState = {
  isVisible: false,
  isScanning: false,
  isConnecting: false,
  networks: [],
  currentConnection: null,
  capabilities: null,
  error: null,
  selectedNetwork: null,
  passwordInput: '',
  isPasswordDialogVisible: false,
  isFeatureAvailable: false,
  isFeatureDetected: false,
  featureUnavailableReason: null,
  hasLocationPermission: false,
  isRequestingPermission: false,
  isNetworkListVisible: false,
};

const NO_SELECTION = {
  selectedNetwork: null,
  passwordInput: '',
  isPasswordDialogVisible: false,
  error: null,
} satisfies Partial<NetworkSettingsState>;

export const LOCATION_OFF = 'Location service is turned off';

/** What the panel with the network settings shows. Nothing of it is stored, least of all a password. */
export const useNetworkSettingsStore = create<NetworkSettingsStore>()((set, get) => {
  const refreshAll = () => Promise.all([get().refreshConnection(), get().scanNetworks()]);

  return {
    ...INITIAL,

    async detectFeature() {
      if (get().isFeatureDetected) return;
      const status = await guarded(log.error, 'Feature detection failed', detectNetworkFeature);
      const { isAvailable, reason } = status ?? { isAvailable: false, reason: 'Detection failed' };
      set({ isFeatureAvailable: isAvailable, isFeatureDetected: true, featureUnavailableReason: reason });
      log.info('Feature detection complete', { isAvailable, reason });
    },

    async checkLocationPermission() {
      const status = await guarded(log.error, 'Failed to check location permission', () =>
        service.checkLocationPermission(),
      );
      set({ hasLocationPermission: status === 'granted' });
    },

    async requestLocationPermission() {
      set({ isRequestingPermission: true, error: null });
      const status = await service.requestLocationPermission();
      const isGranted = status === 'granted';
      set({ hasLocationPermission: isGranted, isRequestingPermission: false });
      if (!isGranted) set({ error: refusalText(status) });
      log.info('Location permission request result', { status });
      return isGranted;
    },

    async openModal() {
      log.info('Opening network settings modal');
      await get().detectFeature();
      await guarded(log.error, 'Failed to initialize NetworkConfigService', () => service.initialize());
      const { isFeatureAvailable, featureUnavailableReason } = get();
      const capabilities = service.getCapabilities();
      log.info('Capabilities loaded', { ...capabilities });
      if (!capabilities.isLegacyMode) {
        log.info('Android 10+ detected — opening system WiFi settings directly (no in-app modal)');
        await service.openWifiSettings();
        return;
      }
      if (!isFeatureAvailable) {
        log.warn('WiFi feature not available — opening system WiFi settings', { featureUnavailableReason });
        await service.openWifiSettings();
        return;
      }
      // What hung the last time must not lock the panel now.
      set({ isVisible: true, error: null, capabilities, isScanning: false, isConnecting: false });
      await get().checkLocationPermission();
      void guarded(log.error, 'Error loading network data', refreshAll);
    },

    closeModal() {
      log.info('Closing network settings modal');
      set({ ...NO_SELECTION, isVisible: false });
    },

    async scanNetworks() {
      if (get().isScanning) return;
      set({ isScanning: true, error: null });
      log.info('Scanning for networks...');
      let failure: string;
      try {
        const networks = await service.scanNetworks();
        set({ networks, isScanning: false, hasLocationPermission: true });
        log.info('Scan complete', { count: networks.length });
        return;
      } catch (error) {
        failure = `Error: ${errorText(error)}`;
        log.error('Scan failed', { error: failure });
      }
      const isLocationOff = failure.includes(LOCATION_OFF) || failure.includes('locationServicesOff');
      if (!isLocationOff && /permissao|permission/i.test(failure)) {
        log.info('Attempting to request location permission...');
        if (await get().requestLocationPermission()) {
          const networks = await guarded(log.error, 'Scan failed even after permission grant', () =>
            service.scanNetworks(),
          );
          if (networks) {
            set({ networks, isScanning: false });
            log.info('Scan complete after permission grant', { count: networks.length });
            return;
          }
        }
      }
      set({ isScanning: false, error: isLocationOff ? LOCATION_OFF : failure });
    },

    async refreshConnection() {
      await guarded(log.error, 'Failed to refresh connection', async () => {
        const currentConnection = await service.getCurrentConnection();
        const { ssid } = currentConnection;
        set(({ networks }) => ({
          currentConnection,
          networks: networks.map((network) => ({ ...network, isConnected: network.SSID === ssid })),
        }));
        log.debug('Connection refreshed', { ssid });
      });
    },

    async connectToNetwork(ssid, password, isHidden = false) {
      set({ isConnecting: true, error: null });
      log.info('Connecting to network', { ssid });
      const result = await service.connectToNetwork(ssid, password, isHidden).catch(failed);
      if (result.success) {
        log.info('Connection successful', { method: result.method });
        set({ isConnecting: false, isPasswordDialogVisible: false, passwordInput: '' });
        await refreshAll();
      } else {
        log.warn('Connection failed', { error: result.error });
        // An attempt can cost the network that was in use.
        await get().refreshConnection();
        set({ isConnecting: false, error: result.error });
      }
      return result;
    },

    async openWifiSettings() {
      log.info('Opening system WiFi settings');
      const isOpened = await service.openWifiSettings();
      if (!isOpened) {
        log.error('All WiFi settings intents failed');
        set({
          error:
            'Nao foi possivel abrir as configuracoes WiFi. Acesse manualmente: Configuracoes > Rede do dispositivo.',
        });
      }
      return isOpened;
    },

    openLocationSettings() {
      log.info('Opening system Location settings');
      return service.openLocationSettings();
    },

    openOwnSettings: () => service.openOwnSettings(),

    toggleWifi: (enabled) => service.setWifiEnabled(enabled),

    async disconnect() {
      log.info('Disconnecting from current network');
      const isDone = await service.disconnect();
      if (isDone) await refreshAll();
      return isDone;
    },

    selectNetwork(network) {
      const { SSID, isSecure, isConnected } = network;
      log.info('Network selected', { SSID, isSecure });
      if (isConnected) {
        log.info('Already connected to this network');
        return;
      }
      if (!isSecure && get().isConnecting) {
        // A second attempt would take the network that the first one has left for none at all, and not return to it.
        log.info('Still connecting');
        return;
      }
      set({ selectedNetwork: network, passwordInput: '' });
      if (isSecure) set({ isPasswordDialogVisible: true });
      else if (get().capabilities?.canConnectProgrammatically) void get().connectToNetwork(SSID, '');
      else void get().openWifiSettings();
    },

    cancelSelection: () => set(NO_SELECTION),
    setPasswordInput: (text) => set({ passwordInput: text }),

    async confirmConnection() {
      const { selectedNetwork, passwordInput, capabilities } = get();
      if (!selectedNetwork) {
        log.warn('No network selected');
      } else if (capabilities?.canConnectProgrammatically) {
        await get().connectToNetwork(selectedNetwork.SSID, passwordInput);
      } else {
        await get().openWifiSettings();
        set({ isPasswordDialogVisible: false, passwordInput: '', selectedNetwork: null });
      }
    },

    clearError: () => set({ error: null }),

    showNetworkList() {
      log.info('Showing network list screen');
      set({ isNetworkListVisible: true });
      if (!get().isScanning) void get().scanNetworks();
    },

    hideNetworkList() {
      log.info('Hiding network list screen');
      set({ isNetworkListVisible: false });
    },

    reset() {
      log.info('Resetting network settings store');
      set(INITIAL);
    },
  };
});

function refusalText(status: string): string {
  switch (status) {
    case 'never_ask_again':
      return 'Permissao de localizacao negada permanentemente. Habilite nas Configuracoes do Sistema > Aplicativos > Quenvaris > Permissoes.';
    case 'unavailable':
      return 'Erro ao solicitar permissao de localizacao.';
    default:
      return 'Permissao de localizacao necessaria para buscar redes WiFi.';
  }
}

function failed(error: unknown): WifiConnectResult {
  log.error('Connection error', { error: errorText(error) });
  return { success: false, error: `Error: ${errorText(error)}`, fallbackAvailable: true };
}

export const selectIsVisible = (state: NetworkSettingsStore) => state.isVisible;
export const selectIsScanning = (state: NetworkSettingsStore) => state.isScanning;
export const selectIsConnecting = (state: NetworkSettingsStore) => state.isConnecting;
export const selectNetworks = (state: NetworkSettingsStore) => state.networks;
export const selectCurrentConnection = (state: NetworkSettingsStore) => state.currentConnection;
export const selectError = (state: NetworkSettingsStore) => state.error;
export const selectIsFeatureAvailable = (state: NetworkSettingsStore) => state.isFeatureAvailable;
export const selectHasLocationPermission = (state: NetworkSettingsStore) => state.hasLocationPermission;
export const selectIsNetworkListVisible = (state: NetworkSettingsStore) => state.isNetworkListVisible;
export const selectCapabilities = (state: NetworkSettingsStore) => state.capabilities;
export const selectIsPasswordDialogVisible = (state: NetworkSettingsStore) => state.isPasswordDialogVisible;
export const selectSelectedNetwork = (state: NetworkSettingsStore) => state.selectedNetwork;
export const selectPasswordInput = (state: NetworkSettingsStore) => state.passwordInput;
export const selectOpenModal = (state: NetworkSettingsStore) => state.openModal;
export const selectCloseModal = (state: NetworkSettingsStore) => state.closeModal;
export const selectIsFeatureDetected = (state: NetworkSettingsStore) => state.isFeatureDetected;
export const selectScanNetworks = (state: NetworkSettingsStore) => state.scanNetworks;
export const selectSelectNetwork = (state: NetworkSettingsStore) => state.selectNetwork;
export const selectCancelSelection = (state: NetworkSettingsStore) => state.cancelSelection;
export const selectSetPasswordInput = (state: NetworkSettingsStore) => state.setPasswordInput;
export const selectConfirmConnection = (state: NetworkSettingsStore) => state.confirmConnection;
export const selectOpenWifiSettings = (state: NetworkSettingsStore) => state.openWifiSettings;
export const selectOpenLocationSettings = (state: NetworkSettingsStore) => state.openLocationSettings;
export const selectDisconnect = (state: NetworkSettingsStore) => state.disconnect;
export const selectClearError = (state: NetworkSettingsStore) => state.clearError;
export const selectShowNetworkList = (state: NetworkSettingsStore) => state.showNetworkList;
export const selectHideNetworkList = (state: NetworkSettingsStore) => state.hideNetworkList;
