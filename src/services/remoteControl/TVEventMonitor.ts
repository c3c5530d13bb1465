import type { RemoteKey } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { type ComboProgress, useComboProgress } from './comboProgress';
import { ComboSequence } from './ComboSequence';
import type { KeyListener } from './KeyStack';
import { SecretSequence } from './SecretSequence';
import { TriplePress } from './TriplePress';

const log = getLogger('tv-event-monitor');

export interface HiddenSequence {
  id: string;
  /** What it does. Without one its progress isn't shown. */
  label?: string;
  /** The first letter of each direction. */
  keys: string;
  /**
   * A slow one is long, and leaves more time between two keys. A strict one is a single key again and again: it leaves
   * less, and also OK ends it.
   */
  pace?: 'slow' | 'strict';
  action: () => unknown;
}

const LETTERS: Readonly<Partial<Record<string, RemoteKey>>> = { U: 'up', D: 'down', L: 'left', R: 'right' };
const DIRECTIONS = Object.values(LETTERS);
const SLOW = { resetTimeout: 8000, completionCooldown: 3000 };

const keysOf = (letters: string): RemoteKey[] => [...letters].flatMap((letter) => LETTERS[letter] ?? []);

/** Recognises the key sequences that lead to what the player offers no buttons for. */
export class TVEventMonitor implements KeyListener {
  private readonly combos = new Map<HiddenSequence, ComboSequence>();
  private readonly singles = new Map<HiddenSequence, SecretSequence>();
  private readonly triplePress: TriplePress;

  constructor(
    private readonly sequences: readonly HiddenSequence[],
    onTriplePress: () => void,
  ) {
    const onProgress = () => useComboProgress.setState({ combos: this.progress() });
    for (const sequence of sequences) {
      const { keys, pace, action } = sequence;
      const options = { onSequenceComplete: () => void action(), onProgress };
      if (pace === 'strict') {
        this.singles.set(sequence, new SecretSequence({ sequenceLength: keys.length, ...options }));
      } else {
        const patience = pace === 'slow' ? SLOW : {};
        this.combos.set(sequence, new ComboSequence({ sequence: keysOf(keys), ...patience, ...options }));
      }
    }
    this.triplePress = new TriplePress(onTriplePress);
  }

  readonly onPress = (eventType: RemoteKey): boolean => {
    this.onGlobalTvEvent(eventType);
    return true;
  };

  /** Plays a strict sequence without keys. */
  forceActivateSequence(id: string): void {
    for (const [sequence, single] of this.singles) if (sequence.id === id) single.forceActivateSequence();
  }

  private onGlobalTvEvent(eventType: RemoteKey): void {
    const progress = Object.fromEntries(this.progress().map((row) => [row.id, row.progress]));
    log.info('Global TV Event received', { eventType, ...progress });
    if (eventType === 'playPause') {
      this.triplePress.register();
      return;
    }
    if (DIRECTIONS.includes(eventType)) {
      for (const combo of this.combos.values()) combo.registerKey(eventType);
    }
    for (const [{ keys }, single] of this.singles) {
      if (keysOf(keys).includes(eventType)) single.registerClick();
      else if (single.isActive) single.cancelSequence();
    }
  }

  private progress(): ComboProgress[] {
    return this.sequences.flatMap((sequence) => {
      const { id, label, keys } = sequence;
      const progress = this.combos.get(sequence)?.progress ?? this.singles.get(sequence)?.clickCount ?? 0;
      return label === undefined ? [] : [{ id, label, progress, total: keys.length }];
    });
  }
}
