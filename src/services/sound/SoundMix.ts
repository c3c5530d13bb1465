import { Listeners } from '../../lib/Listeners';
import { screen, type Screen } from '../screen';

export interface Gain {
  /** 0 to 1. */
  volume: number;
  muted: boolean;
}

/** Whether the dashboard and the radio lower it. How loud it is by itself is its own business. */
const IS_LOWERED = {
  playlist: true,
  /** What phones have sent. */
  phone: true,
  stick: false,
  radio: false,
} as const;

export type SoundSource = keyof typeof IS_LOWERED;

/** The gain of one source: applied at once and whenever it changes. Returns the way to leave. */
export type Sound = (apply: (gain: Gain) => void) => () => void;

const UNTOUCHED: Gain = { volume: 1, muted: false };

/** Gives every source of sound its gain. */
export class SoundMix {
  private dashboard = UNTOUCHED;
  /** 1 is not at all. */
  private radioDuckFactor = 1;
  private readonly listeners = new Listeners<[]>();

  constructor(private readonly owner: Pick<Screen, 'isOnItsOwn'> = screen) {}

  /** What the dashboard has set. */
  set(dashboard: Gain): void {
    this.dashboard = dashboard;
    this.listeners.tell();
  }

  /** By how much the radio lowers others while it plays: 1 is not at all. */
  setRadioDuckFactor(factor: number): void {
    this.radioDuckFactor = factor;
    this.listeners.tell();
  }

  gainOf(source: SoundSource): Gain {
    // Without an account there is no dashboard, and nobody could lift a mute that an earlier one has left behind.
    if (!IS_LOWERED[source] || this.owner.isOnItsOwn) return UNTOUCHED;
    const { volume, muted } = this.dashboard;
    return { volume: volume * this.radioDuckFactor, muted };
  }

  soundOf(source: SoundSource): Sound {
    return (apply) => {
      let applied = this.gainOf(source);
      apply(applied);
      return this.listeners.add(() => {
        const gain = this.gainOf(source);
        if (gain.volume === applied.volume && gain.muted === applied.muted) return;
        applied = gain;
        apply(gain);
      });
    };
  }
}

export const soundMix = new SoundMix();
