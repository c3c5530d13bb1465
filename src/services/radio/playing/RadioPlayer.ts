import { shallow } from 'zustand/shallow';

import { InTurn } from '../../../lib/InTurn';
import { uptimeMs } from '../../../lib/Stopwatch';
import { device } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { currentVisualMediaId } from '../../proofOfPlay/visualMediaTracker';
import { ensureServerTimeSync } from '../../serverClock';
import { type SoundMix, soundMix } from '../../sound/SoundMix';
import { AudioPlayerEngine, type RadioAudioEngine } from '../engines/AudioPlayerEngine';
import { correctedNow, syncClockOffset } from '../radioServerClock';
import { radioSyncService, setCurrentlyPlaying, tellRadio } from '../radioService';
import { type RadioStoreApi, useRadioStore } from '../radioStore';
import { type RadioRecord, radioRecord } from '../record/RadioRecord';
import { type AudioResolver, audioResolver } from '../schedule/audioResolver';
import { audioSetKey, buildSchedule, musicIds } from '../schedule/RadioSchedule';
import { evaluateRestart } from './evaluateRestart';
import { RadioPlayerController } from './RadioPlayerController';

const log = getLogger('radio-player');

const TIME_ZONE = 'America/Sao_Paulo';
const DEFAULT_VOLUME = 0.8;
const WATCHDOG_MS = 5_000;
/** After the last restart that was allowed. */
const RETRY_MS = 600_000;

interface Surroundings {
  store: RadioStoreApi;
  record: Pick<RadioRecord, 'begin' | 'countRestart'>;
  resolver: Pick<AudioResolver, 'resolve'>;
  createEngine: () => RadioAudioEngine;
  sound: Pick<SoundMix, 'gainOf' | 'setRadioDuckFactor'>;
}

/** The radio as the shop hears it: it plays whatever programme is in force, over whatever the screen shows. */
export class RadioPlayer {
  private isOn = false;
  private controller: RadioPlayerController | null = null;
  private lastSongId: string | null = null;
  /** Each undoes something of the present boot. */
  private endings: (() => void)[] = [];
  /** Of the boots, in uptime, and the programme to which they belong. */
  private restarts: { version: string | null; times: number[] } = { version: null, times: [] };
  private readonly turns = new InTurn();
  private readonly surroundings: Surroundings;
  private unsubscribe: (() => void)[] = [];

  constructor(surroundings: Partial<Surroundings> = {}) {
    this.surroundings = {
      store: useRadioStore,
      record: radioRecord,
      resolver: audioResolver,
      createEngine: () => new AudioPlayerEngine(),
      sound: soundMix,
      ...surroundings,
    };
  }

  /** Does nothing while it is on. */
  start(): void {
    if (this.isOn) return;
    this.isOn = true;
    const { store } = this.surroundings;
    this.unsubscribe = [
      store.subscribe(
        ({ config, audios }) => ({ isEnabled: config?.enabled ?? false, key: audioSetKey(audios) }),
        ({ isEnabled, key }, before) => {
          if (key !== before.key || (isEnabled && !this.controller)) void this.boot();
          else void this.controller?.applyEnabledState(isEnabled);
        },
        { equalityFn: shallow },
      ),
      store.subscribe(
        ({ config }) => config?.radioVolume,
        () => this.controller?.syncVolume(),
      ),
    ];
    void this.boot();
  }

  /** Fades out. The next start plays on. Never rejects. */
  async rest(): Promise<void> {
    this.isOn = false;
    for (const leave of this.unsubscribe) leave();
    this.unsubscribe = [];
    await this.turns.run(() => this.halt());
  }

  /**
   * Silent at once, and without a word: the next owner must not get the report of a song of this one. It stays on for
   * the programme of that owner, who may come on the same connection.
   */
  async forget(): Promise<void> {
    const { controller } = this;
    this.controller = null;
    this.lastSongId = null;
    await Promise.all([controller?.stop(), this.turns.run(() => this.halt())]);
  }

  /** With the present programme, from a song's beginning. Never rejects. */
  private boot(): Promise<void> {
    return this.turns.run(async () => {
      await this.halt();
      const { store, record } = this.surroundings;
      const { version, config, audios } = store.getState();
      if (version !== this.restarts.version) this.restarts = { version, times: [] };
      if (!this.isOn || !config?.enabled || audios.length === 0) return;

      void syncClockOffset();
      const engine = this.surroundings.createEngine();
      const controller = this.createController(engine);
      this.controller = controller;
      controller.reshuffleFrom(musicIds(audios));
      const stopWatchdog = device.timers.every(WATCHDOG_MS, () => controller.checkWatchdog());
      this.endings = [stopWatchdog, record.begin(() => engine.getPosition())];
      void controller.start();
      log.info('RadioPlayer iniciado', { version, audios: audios.length });
    });
  }

  private async halt(): Promise<void> {
    const { controller, endings } = this;
    this.endings = [];
    if (controller) {
      await controller.stop();
      this.lastSongId = controller.lastSongId;
      if (this.controller === controller) this.controller = null;
    }
    for (const end of endings) end();
  }

  private createController(engine: RadioAudioEngine): RadioPlayerController {
    const { store, resolver, sound } = this.surroundings;
    const controller = new RadioPlayerController(
      {
        engine,
        resolver,
        schedule: () => {
          const { config, audios, index } = store.getState();
          const isOnItsWay = (id: string) => !index[id]?.path && radioSyncService.isComing(id);
          return buildSchedule(
            config,
            audios.filter(({ id }) => !isOnItsWay(id)),
          );
        },
        timezone: () => TIME_ZONE,
        now: () => {
          ensureServerTimeSync();
          return correctedNow();
        },
        setDuckFactor: (factor) => sound.setRadioDuckFactor(factor),
        volume: () => (store.getState().config?.radioVolume ?? DEFAULT_VOLUME) * sound.gainOf('radio').volume,
        onTelemetry: (name, data) => {
          if (this.controller === controller) tellRadio(name, data);
        },
        onTrackChange: setCurrentlyPlaying,
        currentVisualMediaId,
        onRefused: (audioId) => radioSyncService.reportRefused(audioId),
        onStuckGiveUp: () => {
          if (this.controller === controller) this.restart();
        },
      },
      this.lastSongId,
    );
    return controller;
  }

  private restart(): void {
    const { times, allow } = evaluateRestart(this.restarts.times, uptimeMs());
    this.restarts.times = times;
    if (allow) {
      log.warn('RadioPlayer desistiu (3 travas) — reiniciando', { restartsNaJanela: times.length });
      this.surroundings.record.countRestart();
      void this.boot();
      return;
    }
    log.error('RadioPlayer crash-loop: 5 restarts em 10min — desistindo até novo boot/config');
    // Whoever switches it on needn't wait.
    this.controller = null;
    this.endings.push(device.timers.after(RETRY_MS, () => void this.boot()));
  }
}

export const radioPlayer = new RadioPlayer();
