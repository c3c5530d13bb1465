import { vi } from 'vitest';

import { connectInProcess } from '../../../../simulator/service/inProcess';
import { samplePlaylist } from '../../../../simulator/service/media/playlists';
import { StandIn } from '../../../../simulator/service/StandIn';
import { createMemoryDevice } from '../../../platform/memory';
import type { TVStore } from '../state';
import type { createTVStore } from '../tvStore';
import { ClockedVideoPlayers } from './ClockedVideoPlayers';
import { dice } from './dice';
import { draw } from './drawing';

type TelevisionStore = ReturnType<typeof createTVStore>;

const START_MS = 10_000;
const MOST_MS_AT_ONCE = 60_000;

/**
 * A television with the whole application on it, drawn as in a shop, and its server in the same process. It lives on the
 * test's fake clock. Every start loads the player anew, as a new process does, and finds what the device has stored.
 */
export class Television {
  /** How far the screen's clock is ahead of the server's. */
  clockErrorMs = 0;
  readonly server = new StandIn(() => Date.now() - this.clockErrorMs);
  readonly films = new ClockedVideoPlayers();
  /** The radio's. */
  readonly sounds = new ClockedVideoPlayers(Infinity);
  device = createMemoryDevice();
  /** How often the player has restarted itself. */
  reloads = 0;
  /** A file that ends the process as soon as it is drawn. The system starts it again. */
  deadlyPicture: string | null = null;
  /** How often it has done so. */
  deaths = 0;
  private store: TelevisionStore | null = null;
  private drawn: ReturnType<typeof draw> | null = null;
  private isRestarting = false;

  /** Its owner has chosen an account, unless it is to ask what it is for. */
  constructor({ isNew = false } = {}) {
    this.throwDice(1);
    if (!isNew) this.device.storage.entries.set('@quenvaris:app_mode', 'account');
    // Long items: a day of the usual ones would take minutes.
    const { duration } = this.films;
    this.server.screens.firstPlaylist = samplePlaylist().map((item) => ({
      ...item,
      displayDuration: duration,
      ...(item.type === 'video' && { duration }),
    }));
  }
  private giveTimersBack: () => void = () => undefined;

  /** The player does some things at a moment of its own choice: from now on the same one at every run with this seed. */
  throwDice(seed: number): void {
    // A spy would remember each throw, and a year has millions.
    Math.random = dice(seed);
  }

  get state(): TVStore {
    if (!this.store) throw new Error('No player runs');
    return this.store.getState();
  }

  /** What somebody can move to, by its names for screen readers. */
  get controls(): string[] {
    return this.drawn?.controls() ?? [];
  }

  /** Somebody moves to this control and presses OK. */
  async press(label: string): Promise<void> {
    this.drawn?.press(label);
    await this.pass(1000);
  }

  /** All that can be read on the screen. */
  get text(): string {
    return this.drawn?.text() ?? '';
  }

  /** The files on the screen: the pictures, or the films when nothing lies over them. */
  get shown(): string[] {
    const images = this.drawn?.images().filter((source) => source.startsWith('file:')) ?? [];
    return images.length > 0 ? images : this.films.playing;
  }

  /** Behind the home screen, when the device's application state says so. */
  async start(): Promise<void> {
    await this.load();
    await this.pass(START_MS);
  }

  /** Without warning, as when somebody pulls the plug. */
  async restart(watch?: (store: TelevisionStore) => void): Promise<void> {
    await this.switchOff();
    await this.load(watch);
    await this.pass(START_MS);
  }

  /** The system draws the player in a window of its own once more, and then closes the one before. */
  async changeWindow(): Promise<void> {
    const { Opening } = await import('../../../screens/Opening');
    const before = this.drawn;
    this.drawn = draw(Opening);
    await this.pass(1000);
    before?.stop();
  }

  /** What the server has heard of this type, the newest last. */
  heard(type: string) {
    return this.server.notebook.notes
      .filter(({ direction, message }) => direction === 'received' && message.type === type)
      .map(({ message }) => message);
  }

  /** Whoever types the code that the screen shows becomes its owner. */
  get showsGoodCode(): boolean {
    const { pairingCode } = this.state;
    return this.server.screens
      .all()
      .some(({ code }) => code !== null && code.value === pairingCode && code.expiresAt > this.server.now());
  }

  /** The owner types the code that the screen shows. */
  async pair(): Promise<void> {
    const { pairingCode } = this.state;
    if (!this.server.pair(pairingCode)) throw new Error(`The server doesn't know the code "${pairingCode}"`);
    await this.pass(1000);
  }

  /** The server sends the screen a message, which it has a second to carry out. */
  async command(type: string, data: object = {}): Promise<void> {
    this.server.send(this.state.tvId, { type, data });
    await this.pass(1000);
  }

  loseNetwork(): void {
    this.device.server.isReachable = false;
    this.server.drop();
  }

  findNetwork(): void {
    this.device.server.isReachable = true;
  }

  /** Its connections lead nowhere any more, and neither end is told. */
  loseLine(): void {
    this.device.server.loseLine();
    this.server.forgetConnections();
  }

  /** Everything that the device has stored, in one text. */
  get memory(): string {
    const { storage, secureStorage, files } = this.device;
    const texts = (directory: string): string[] =>
      files.disk.list(directory).flatMap((name) => {
        const path = `${directory}/${name}`;
        const file = files.disk.find(path);
        return file ? [Buffer.from(file.bytes).toString()] : texts(path);
      });
    return [...storage.entries.values(), ...secureStorage.entries.values(), ...texts('file:///data')].join(
      '\n',
    );
  }

  /** A player that restarts itself is back within a minute. */
  async pass(ms: number): Promise<void> {
    for (let left = ms; ; left -= MOST_MS_AT_ONCE) {
      await vi.advanceTimersByTimeAsync(Math.min(left, MOST_MS_AT_ONCE));
      if (this.isRestarting) await this.comeBack();
      if (left <= MOST_MS_AT_ONCE) return;
    }
  }

  /** The logic stands still, and finds everything at once that fell due meanwhile. */
  async freeze(ms: number): Promise<void> {
    const clock: unknown = Reflect.get(setTimeout, 'clock');
    (clock as { jump(ms: number): void }).jump(ms);
    await vi.advanceTimersByTimeAsync(0);
  }

  private async load(watch?: (store: TelevisionStore) => void): Promise<void> {
    const { device, films, sounds } = this;
    connectInProcess(device, this.server);
    const audioPlayers = { create: (source: string) => sounds.create({ source }) };
    Object.assign(device, { videoPlayers: films, audioPlayers });
    films.modules = sounds.modules = device.sharedThread;
    device.applicationState.subscribe((state) => {
      if (state !== 'active') films.leaveScreen();
    });
    device.updater.reload = () => this.restartProcess();
    device.globalErrors.endLogic = () => this.endLogic();
    const { applicationState } = device;
    const isInFront = applicationState.current === 'active';
    // Every start begins there, and doesn't hear of it.
    applicationState.current = 'background';
    this.giveTimersBack = device.timers.takeOver();
    vi.resetModules();
    vi.doMock('../../../platform/current', () => ({ current: device }));
    vi.doMock('../../../platform/views/ImageView', async () => {
      const { createImageView } = await import('./views');
      // Lost power leaves zeros in a file.
      const isWhole = (source: string) => this.device.files.disk.find(source)?.bytes[0] !== 0;
      return { ImageView: createImageView(isWhole, (source) => this.drawPicture(source)) };
    });
    vi.doMock('../../../platform/views/VideoView', () => import('./views'));
    this.store = (await import('../tvStore')).useTVStore;
    watch?.(this.store);
    // What has been loaded once comes at once when the opening asks for it.
    await import('../../../screens/SafeTVApp');
    const { Opening } = await import('../../../screens/Opening');
    this.drawn = draw(Opening);
    if (isInFront) applicationState.change('active');
    // At each start the updater looks by itself, too.
    void device.updater.fetch();
  }

  /**
   * The system starts a new process, and that ends this one. From behind something else it starts none, unless it lets
   * the player come back; then nothing runs until somebody starts it.
   */
  private restartProcess(): Promise<void> {
    const { applicationState, intents } = this.device;
    if (this.store && (applicationState.current === 'active' || !intents.refusesReturn)) {
      this.isRestarting = true;
      this.reloads += 1;
    }
    this.endLogic();
    return new Promise(() => undefined);
  }

  /** Nothing is drawn any more, and nobody starts the logic again. */
  private endLogic(): void {
    this.device.timers.end();
    this.server.drop();
    this.store = null;
    this.drawn?.stop();
    this.drawn = null;
  }

  private async switchOff(): Promise<void> {
    this.server.drop();
    await vi.advanceTimersByTimeAsync(0);
    this.giveTimersBack();
    const now = Date.now();
    // Which also sets the clock back to where the test began.
    vi.clearAllTimers();
    vi.setSystemTime(now);
    this.films.switchOff();
    this.sounds.switchOff();
    const { isReachable, deadAddresses } = this.device.server;
    this.device = this.device.restart();
    Object.assign(this.device.server, { isReachable, deadAddresses });
    // What it still does at its end goes to the device that is no more.
    this.drawn?.stop();
    await vi.advanceTimersByTimeAsync(0);
    vi.clearAllTimers();
    vi.setSystemTime(now);
  }

  private drawPicture(source: string): void {
    if (source !== this.deadlyPicture || !this.store) return;
    this.deaths += 1;
    this.isRestarting = true;
    this.endLogic();
  }

  private async comeBack(): Promise<void> {
    this.isRestarting = false;
    const { refusesReturn } = this.device.intents;
    await this.switchOff();
    this.device.intents.refusesReturn = refusesReturn;
    await this.load();
    // Whoever looks at the screen next finds it as it was.
    await vi.advanceTimersByTimeAsync(START_MS);
  }
}
