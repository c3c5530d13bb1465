import type { RemoteKey } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { type ComboProgress, useComboProgress } from './comboProgress';
import { type ComboOptions, ComboSequence } from './ComboSequence';
import type { KeyListener } from './KeyStack';
import { SecretSequence } from './SecretSequence';
import { TriplePress } from './TriplePress';

const log = getLogger('tv-event-monitor');

/** What the hidden sequences do. */
export interface HiddenActions {
  openSystemSettings(): void;
  openSystemSettingsByTriplePress(): void;
  toggleDebugBar(): void;
  toggleMaintenance(): void;
  openNetworkSettings(): void;
  openUSBPlaylist(): void;
  checkForUpdates(): void;
  previousMedia(): void;
  nextMedia(): void;
}

const LETTERS: Readonly<Partial<Record<string, RemoteKey>>> = { U: 'up', D: 'down', L: 'left', R: 'right' };
const DIRECTIONS: readonly RemoteKey[] = Object.values(LETTERS).flatMap((key) => key ?? []);

const keysOf = (letters: string): RemoteKey[] => [...letters].flatMap((letter) => LETTERS[letter] ?? []);

/**
 * Recognises the key sequences by which an operator, who has nothing but the remote control, reaches what the player
 * offers no buttons for.
 */
export class TVEventMonitor implements KeyListener {
  private readonly systemSettings: ComboSequence;
  private readonly debugBar: ComboSequence;
  private readonly maintenance: ComboSequence;
  private readonly network: ComboSequence;
  private readonly usb: ComboSequence;
  private readonly triplePress: TriplePress;
  /** Each counts the presses of its own key, and is ended by every other one. */
  readonly single: Readonly<Record<'update' | 'previousMedia' | 'nextMedia', SecretSequence>>;

  constructor(actions: HiddenActions) {
    const onProgress = () => this.showProgress();
    const combo = (letters: string, onSequenceComplete: () => void, slow?: Partial<ComboOptions>) =>
      new ComboSequence({ sequence: keysOf(letters), onSequenceComplete, onProgress, ...slow });
    const slow = { resetTimeout: 8000, completionCooldown: 3000 };
    this.systemSettings = combo('RDLURDDLLU', () => actions.openSystemSettings(), slow);
    this.maintenance = combo('ULDDRURL', () => actions.toggleMaintenance(), slow);
    this.debugBar = combo('UULDUL', () => actions.toggleDebugBar());
    this.network = combo('LLLLL', () => actions.openNetworkSettings());
    this.usb = combo('RURDLD', () => actions.openUSBPlaylist());
    this.single = {
      update: new SecretSequence({ onSequenceComplete: () => actions.checkForUpdates(), onProgress }),
      previousMedia: new SecretSequence({
        sequenceLength: 3,
        onSequenceComplete: () => actions.previousMedia(),
      }),
      nextMedia: new SecretSequence({ sequenceLength: 3, onSequenceComplete: () => actions.nextMedia() }),
    };
    this.triplePress = new TriplePress(() => actions.openSystemSettingsByTriplePress());
  }

  readonly onPress = (eventType: RemoteKey): boolean => {
    this.onGlobalTvEvent(eventType);
    return true;
  };

  private onGlobalTvEvent(eventType: RemoteKey): void {
    const progress = Object.fromEntries(this.rows().map((row) => [row.id, row.progress]));
    log.info('Global TV Event received', { eventType, ...progress });
    if (eventType === 'playPause') {
      this.triplePress.register();
      return;
    }
    if (DIRECTIONS.includes(eventType)) {
      const { debugBar, network, usb, systemSettings, maintenance } = this;
      for (const combo of [debugBar, network, usb, systemSettings, maintenance]) combo.registerKey(eventType);
    }
    const counted = this.countedBy(eventType);
    for (const sequence of Object.values(this.single)) {
      if (sequence === counted) sequence.registerClick();
      else if (sequence.isActive) sequence.cancelSequence();
    }
  }

  private countedBy(key: RemoteKey): SecretSequence | null {
    if (key === 'right') return this.single.update;
    if (key === 'up') return this.single.previousMedia;
    if (key === 'down') return this.single.nextMedia;
    return null;
  }

  private showProgress(): void {
    useComboProgress.setState({ combos: this.rows() });
  }

  private rows(): ComboProgress[] {
    const row = (id: string, label: string, { progress, expectedSequence }: ComboSequence) => ({
      id,
      label,
      progress,
      total: expectedSequence.length,
    });
    return [
      row('system-settings', 'Configurações do sistema', this.systemSettings),
      row('network-modal', 'Configurações de rede', this.network),
      { id: 'reinstall-app', label: 'Reinstalar app', progress: this.single.update.clickCount, total: 5 },
      row('debug-bar', 'Tarja de debug', this.debugBar),
      row('usb-playlist', 'Playlist USB', this.usb),
      row('maintenance', 'Modo manutenção (ADB)', this.maintenance),
    ];
  }
}
