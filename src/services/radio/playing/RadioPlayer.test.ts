import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../../../lib/sleep';
import { uptimeMs } from '../../../lib/Stopwatch';
import { createMemoryDevice } from '../../../platform/memory';
import type { PlayOptions } from '../engines/AudioPlayerEngine';
import type { RadioAudioEntry, RadioConfig } from '../programme';
import { createRadioStore } from '../radioStore';
import { radioSyncService, setRadioTelemetry } from '../radioService';
import { screen } from '../../screen';
import { storedSnapshot } from '../StoredSnapshot';
import { RadioPlayer } from './RadioPlayer';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const SONG_MS = 3 * MINUTE;

/** Plays without a sound, as well as the device lets it. */
class Engine {
  kind: 'healthy' | 'refusing' | 'frozen' = 'healthy';
  readonly played: string[] = [];
  readonly volumes: number[] = [];
  private startedAt = 0;
  private durationMs = 0;
  private end: () => void = () => undefined;

  async play(path: string, { durationMs }: PlayOptions): Promise<boolean> {
    this.played.push(path);
    if (this.kind === 'refusing') return false;
    this.startedAt = uptimeMs();
    this.durationMs = durationMs ?? 0;
    const stopped = new Promise<void>((resolve) => (this.end = resolve));
    await Promise.race([stopped, ...(this.kind === 'frozen' ? [] : [sleep(this.durationMs)])]);
    return this.kind === 'healthy';
  }

  async stop(): Promise<void> {
    this.end();
  }

  getPosition = () => (this.kind === 'healthy' ? (uptimeMs() - this.startedAt) / SECOND : 0);
  getDuration = () => this.durationMs / SECOND;
  setVolume = (volume: number) => void this.volumes.push(volume);
}

const song = (id: string, rules: Partial<RadioAudioEntry> = {}): RadioAudioEntry => ({
  id,
  typeSlug: 'musica',
  enabled: true,
  durationMs: SONG_MS,
  ...rules,
});

let engine: Engine;
let store: ReturnType<typeof createRadioStore>;
let player: RadioPlayer;
let boots: number;
const missing = new Set<string>();
const told: string[] = [];
const duck = vi.fn<(factor: number) => void>();
let visible: string | null;

beforeEach(() => {
  vi.useFakeTimers();
  engine = new Engine();
  boots = 0;
  visible = null;
  missing.clear();
  told.length = 0;
  duck.mockClear();
  vi.spyOn(screen, 'activity', 'get').mockImplementation(() => ({
    operationalState: 'PLAYING',
    currentMediaId: visible,
    isPlaying: true,
  }));
  setRadioTelemetry((name, { audioId }) => told.push([name, audioId].filter(Boolean).join(' ')));
  store = createRadioStore(storedSnapshot('radio', createMemoryDevice().storage));
  player = new RadioPlayer({
    store,
    resolver: {
      resolve: async (id) => {
        const { durationMs = null } = store.getState().audios.find((audio) => audio.id === id) ?? {};
        return missing.has(id)
          ? null
          : { path: id, energyStart: [], energyEnd: [], loudnessLufs: null, durationMs };
      },
    },
    createEngine: () => {
      boots += 1;
      return engine;
    },
    sound: { setRadioDuckFactor: duck, gainOf: () => ({ volume: 1, muted: false }) },
  });
  player.start();
});

afterEach(async () => {
  void player.rest();
  await vi.advanceTimersByTimeAsync(SECOND);
  vi.useRealTimers();
});

async function apply(
  version: string,
  audios: readonly RadioAudioEntry[],
  config: Partial<RadioConfig> = {},
): Promise<void> {
  const ducking = { enabled: true, intensity: 'medium' };
  void store
    .getState()
    .applySnapshot({ version, config: { enabled: true, ducking, ...config }, audios, index: {} });
  await vi.advanceTimersByTimeAsync(0);
}

const count = (text: string) => told.filter((each) => each.startsWith(text)).length;

test('a device that refuses every sound reports no play, leaves the films loud, and isn’t kept busy', async () => {
  engine.kind = 'refusing';
  await apply('1', [song('a'), song('b')]);
  await vi.advanceTimersByTimeAsync(30 * MINUTE);
  expect([...told].sort()).toEqual(['radio.skip_missing a', 'radio.skip_missing b']);
  expect(duck.mock.lastCall).toEqual([1]);
  expect(engine.played.length).toBeLessThan(50);

  engine.kind = 'healthy';
  await vi.advanceTimersByTimeAsync(MINUTE + SONG_MS);
  expect(count('radio.track_played')).toBe(1);
});

test('a missing announcement keeps nothing waiting, and is told once for each time that it was due', async () => {
  missing.add('spot').add('b');
  visible = 'item';
  const spot = song('spot', { typeSlug: 'aviso', linkedMediaId: 'item' });
  await apply('1', [song('a'), song('b'), spot]);
  expect(engine.played).toEqual(['a']);
  await vi.advanceTimersByTimeAsync(3 * SONG_MS);
  expect(engine.played).toEqual(['a', 'a', 'a', 'a']);
  expect([count('radio.skip_missing spot'), count('radio.skip_missing b')]).toEqual([1, 1]);

  visible = null;
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  visible = 'item';
  await vi.advanceTimersByTimeAsync(SONG_MS);
  expect(count('radio.skip_missing spot')).toBe(2);
});

test('an announcement whose file comes after the first songs waits its time, too', async () => {
  const spot = song('spot', { typeSlug: 'aviso', frequency: { everyMinutes: 15 } });
  const isComing = vi.spyOn(radioSyncService, 'isComing').mockImplementation((id) => id === 'spot');
  await apply('1', [song('a'), spot]);
  await vi.advanceTimersByTimeAsync(SONG_MS - SECOND);
  isComing.mockReturnValue(false);
  await vi.advanceTimersByTimeAsync(14 * MINUTE);
  expect(engine.played).not.toContain('spot');
  await vi.advanceTimersByTimeAsync(2 * SONG_MS);
  expect(engine.played).toContain('spot');
  isComing.mockRestore();
});

test('an hour-long mix plays to its end', async () => {
  await apply('1', [song('mix', { durationMs: 60 * MINUTE })]);
  await vi.advanceTimersByTimeAsync(60 * MINUTE + SECOND);
  expect([boots, told]).toEqual([1, ['radio.track_played mix']]);
});

test('a player that stands still every time is started anew, at most five times in ten minutes', async () => {
  engine.kind = 'frozen';
  await apply('1', [song('a'), song('b')]);
  await vi.advanceTimersByTimeAsync(9 * MINUTE);
  expect(boots).toBe(6);
  expect(count('radio.player_gave_up')).toBe(6);
  expect(count('radio.track_played')).toBe(0);
  expect(duck.mock.lastCall).toEqual([1]);

  engine.kind = 'healthy';
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(boots).toBe(7);
  expect(count('radio.track_played')).toBeGreaterThan(0);
});

test('volume and switch reach the song that plays; a new song starts the radio anew', async () => {
  const audios = [song('a')];
  await apply('1', audios, { radioVolume: 0.8 });
  await apply('2', audios, { radioVolume: 0.8005 });
  await apply('3', audios, { radioVolume: 0.81 });
  expect(engine.volumes).toEqual([0.81]);

  await apply('4', audios, { enabled: false });
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(engine.played).toHaveLength(1);
  expect(duck.mock.lastCall).toEqual([1]);
  await apply('5', audios);
  await vi.advanceTimersByTimeAsync(SECOND);
  expect([engine.played.length, boots]).toEqual([2, 1]);

  await apply('6', [song('a'), song('b')]);
  // What has just been heard doesn't begin again.
  expect([engine.played.at(-1), boots]).toEqual(['b', 2]);
});

test('a radio that was off at the start can be switched on', async () => {
  await apply('1', [song('a')], { enabled: false });
  expect(boots).toBe(0);
  await apply('2', [song('a')]);
  expect(engine.played).toEqual(['a']);
});
