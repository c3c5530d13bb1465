type Call = () => unknown;

/** Triggers for whoever works on a screen with a debugger attached. */
interface DebugEntryPoints {
  activateUpdateSequence: Call;
  activatePreviousMediaSequence: Call;
  activateNextMediaSequence: Call;
  activateSystemSettingsCombo: Call;
  activateDebugCombo: Call;
  activateNetworkCombo: Call;
  activateUSBCombo: Call;
  triggerUpdateDebugMenu: Call;
  toggleConnectionStatusBar: Call;
  openNetworkSettings: Call;
  openUSBPlaylist: Call;
  blockSystemSettings: Call;
  unblockSystemSettings: Call;
  enableSettingsBlocking: Call;
  disableSettingsBlocking: Call;
  enterMaintenanceMode: (durationMs?: number) => unknown;
  exitMaintenanceMode: Call;
  isMaintenanceModeActive: () => boolean;
  getAppCapabilities: Call;
  getCapabilitiesInfo: () => string;
  isFeatureAvailable(feature: string): boolean;
}

interface Handles extends DebugEntryPoints {
  /** Ends the error listener of an earlier load of the store. */
  __audioStoreUnsubscribe: () => void;
  openSystemSettings: () => Promise<boolean>;
}

type Slots = { [Name in keyof Handles]?: Handles[Name] | undefined };

const allEmpty: Slots = {};

/** The few handles that must be reachable without an import. Each slot belongs to the one module that fills it. */
export const typedGlobal: Slots = Object.assign(globalThis, allEmpty);
export { typedGlobal as typedGlobalThis };
