import { guardedSync } from '../../../lib/guarded';
import { type AudioPlayers, device } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { crossfadeTracks, retirePrevious } from './radioCrossfade';
import { Track } from './Track';

const log = getLogger('radio-audio-engine');

const STOP_FADE_MS = 300;
/** One that goes and one that comes: a television has few decoders. */
const MAX_LIVE_PLAYERS = 2;

export interface PlayOptions {
  crossfadeMs: number;
  /** 0 to 1. */
  volume: number;
  /** Null when the server doesn't know it. */
  durationMs: number | null;
}

export interface RadioAudioEngine {
  /**
   * Settles when the track ends, is replaced or is stopped, and tells whether any of it was heard: not when the player
   * refused it. Never rejects.
   */
  play(path: string, options: PlayOptions): Promise<boolean>;
  /** Fades out whatever sounds. Never rejects. */
  stop(): Promise<void>;
  /** Of the track on the air, in seconds. */
  getPosition(): number;
  /** The same; 0 while unknown. */
  getDuration(): number;
  /** Throws when the player refuses it. */
  setVolume(volume: number): void;
}

/** Plays one track after the other, each in a player of its own. */
export class AudioPlayerEngine implements RadioAudioEngine {
  private current: Track | null = null;
  /** Those that hold a player, the oldest first. */
  private live: readonly Track[] = [];

  constructor(private readonly players: AudioPlayers = device.audioPlayers) {}

  async play(path: string, { crossfadeMs, volume, durationMs }: PlayOptions): Promise<boolean> {
    this.current?.end();
    this.current = null;
    const previous = this.makeRoom();
    const player = guardedSync(log.warn, 'Player de áudio indisponível', () => this.players.create(path));
    if (!player) return false;
    const next = new Track(player, toGain(volume), durationMs);
    this.current = next;
    this.live = [...previous, next];
    next.start();
    void crossfadeTracks(previous, next, crossfadeMs);
    await next.ended;
    if (next.wasHeard) return true;
    // Nothing of it is left to fade out.
    next.release();
    if (this.current === next) this.current = null;
    return false;
  }

  async stop(): Promise<void> {
    this.current?.end();
    this.current = null;
    await Promise.all(this.live.map((track) => retirePrevious(track, STOP_FADE_MS)));
  }

  getPosition(): number {
    return this.current?.position ?? 0;
  }

  getDuration(): number {
    return this.current?.duration ?? 0;
  }

  setVolume(volume: number): void {
    this.current?.setVolume(toGain(volume));
  }

  /** Gives the tracks that still sound. */
  private makeRoom(): Track[] {
    const sounding = this.live.filter(({ isReleased }) => !isReleased);
    const surplus = sounding.splice(0, sounding.length + 1 - MAX_LIVE_PLAYERS);
    if (surplus.length > 0) {
      log.warn('radio.player_leak_reaped', { live: MAX_LIVE_PLAYERS, destroyed: surplus.length });
    }
    for (const track of surplus) track.release();
    return sounding;
  }
}

const toGain = (volume: number) => Math.min(Math.max(volume, 0), 1);
