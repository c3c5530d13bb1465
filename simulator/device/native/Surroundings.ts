/*
 * Wraps an in-memory WiFi with the conditions chosen for the television. The trouble is held in
 * this object, while the Android version, the permission and the missing services are read from
 * system entries at each access. Connecting and disconnecting tell the television whether a
 * network is joined. A permission request may put a question on the screen, which ends through
 * leaveScreen or a change of scene.
 */
import { MemoryWifi } from '../../../src/platform/memory/MemoryWifi';
import { Power } from '../../../src/platform/memory/Power';
import type { PermissionAnswer } from '../../../src/platform/application';
import type { EntryFolder } from '../EntryFolder';
import type { TelevisionSystem } from './TelevisionSystem';

export const WIFI_TROUBLES = ['none', 'throttled', 'location off', 'hangs'] as const;
export type WifiTrouble = (typeof WIFI_TROUBLES)[number];

export const PERMISSIONS = ['asked', 'granted', 'refused for good'] as const;
export type LocationPermission = (typeof PERMISSIONS)[number];

/** The older one lets the player steer the WiFi itself. */
export const ANDROID_VERSIONS = ['9', '12'] as const;
export type AndroidVersion = (typeof ANDROID_VERSIONS)[number];
const API_LEVELS = { '9': 28, '12': 31 };

const PROTECTED = '[WPA2-PSK-CCMP][ESS]';
const OPEN = '[ESS]';
/**
 * The place in the list becomes the last digit of the BSSID, so changing the order changes the
 * networks' identities.
 */
const NETWORKS = [
  { SSID: 'Loja', level: -42, frequency: 5180, capabilities: PROTECTED, password: 'cafe1234' },
  { SSID: 'Escritório', level: -55, frequency: 2437, capabilities: PROTECTED, password: 'senha123' },
  { SSID: 'Visitantes', level: -63, frequency: 2412, capabilities: OPEN },
  { SSID: 'Padaria do Bairro', level: -71, frequency: 2462, capabilities: PROTECTED, password: 'pao-quente' },
  { SSID: 'Praça', level: -84, frequency: 2412, capabilities: OPEN },
  { SSID: '', level: -50, frequency: 5240, capabilities: PROTECTED, password: 'escondida' },
].map((network, index) => ({ ...network, BSSID: `02:00:00:00:00:0${index}` }));

const SCAN_MS = 1500;

/** The networks around the television, and what its system and its package let the player do with them. */
export class Surroundings {
  readonly wifi = new MemoryWifi(new Power());
  private chosenTrouble: WifiTrouble = 'none';
  /**
   * Does nothing until a question is asked, so leaveScreen also works when the player was left for
   * another reason.
   */
  private answerQuestion: (isYes: boolean) => void = () => undefined;

  constructor(
    private readonly system: EntryFolder,
    private readonly television: TelevisionSystem,
  ) {
    this.wifi.networks = NETWORKS;
    this.wifi.joined = 'Loja';
  }

  get trouble(): WifiTrouble {
    return this.chosenTrouble;
  }

  set trouble(trouble: WifiTrouble) {
    this.chosenTrouble = trouble;
    this.wifi.heal();
    // Both flags are worked out anew at each change, so going from 'location off' to 'throttled'
    // turns location on again.
    this.wifi.isThrottled = trouble === 'throttled';
    this.wifi.isLocationOn = trouble !== 'location off';
    if (trouble !== 'hangs') return;
    for (const call of ['rescan', 'lastScan', 'connect'] as const) this.wifi.hang(call);
  }

  get androidVersion(): AndroidVersion {
    return this.system.get('android-version') === '9' ? '9' : '12';
  }

  /**
   * The entry records a lack, so a television without any entries has the control. The key service
   * works the same way.
   */
  get hasWifiControl(): boolean {
    return this.system.get('lacks-wifi-control') === null;
  }

  get hasKeyService(): boolean {
    return this.system.get('lacks-key-service') === null;
  }

  get permission(): LocationPermission {
    const stored = this.system.get('location-permission');
    return PERMISSIONS.find((permission) => permission === stored) ?? 'asked';
  }

  set permission(permission: LocationPermission) {
    this.system.setMany([['location-permission', permission]]);
  }

  /** Another television altogether: the player starts anew on it. */
  rebuild(android: AndroidVersion, hasWifiControl: boolean, hasKeyService: boolean): void {
    // The entries are written before the restart, so that the player finds the new television when
    // it starts.
    this.system.setMany([['android-version', android]]);
    this.mark('lacks-wifi-control', !hasWifiControl);
    this.mark('lacks-key-service', !hasKeyService);
    this.television.restart();
  }

  get apiLevel(): number {
    return API_LEVELS[this.androidVersion];
  }

  async connect(ssid: string, password: string): Promise<void> {
    try {
      // Awaited inside the try, so that the network is reported after the attempt has ended,
      // whether it succeeded or failed. The error still reaches the caller.
      await this.wifi.connect(ssid, password);
    } finally {
      this.tellNetwork();
    }
  }

  async disconnect(): Promise<boolean> {
    const isDone = await this.wifi.disconnect();
    this.tellNetwork();
    return isDone;
  }

  async rescan() {
    await new Promise((resolve) => setTimeout(resolve, SCAN_MS));
    return this.wifi.rescan();
  }

  /** As Android does, it asks whoever is there, unless it was told not to ask again. */
  async requestPermission(): Promise<PermissionAnswer> {
    // A no leaves the permission at 'asked': this call gives 'denied', and the next one asks
    // again. Only 'refused for good' skips the question.
    if (this.permission === 'refused for good') return 'never_ask_again';
    if (this.permission === 'asked' && (await this.ask())) this.permission = 'granted';
    return this.permission === 'granted' ? 'granted' : 'denied';
  }

  /** Whoever is there presses OK or Back on what lies in front of the player, and is back. */
  leaveScreen(isYes: boolean): void {
    // The answer comes before the change of scene. The other way round, the SCENE event would
    // count as a no and a yes would be lost.
    this.answerQuestion(isYes);
    this.television.show('player');
  }

  private tellNetwork(): void {
    this.television.tell({ event: 'WIFI', payload: { isJoined: this.wifi.joined !== null } });
  }

  /** Puts a question of the system in front of the player. */
  async ask(): Promise<boolean> {
    // Shown before subscribing, so that the question's own appearance isn't taken for somebody
    // leaving it.
    this.television.show('question');
    return new Promise((resolve) => {
      const leave = this.television.subscribe(({ event }) => {
        if (event === 'SCENE') this.answerQuestion(false);
      });
      // Stops listening first, then settles the promise. Later calls change nothing, since a
      // promise settles once.
      this.answerQuestion = (isYes) => {
        leave();
        resolve(isYes);
      };
    });
  }

  private mark(name: string, isSet: boolean): void {
    if (isSet) this.system.setMany([[name, 'yes']]);
    else this.system.removeMany([name]);
  }
}
