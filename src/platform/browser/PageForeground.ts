import { Listeners } from '../../lib/Listeners';
import type { ApplicationState, Intents, SteadyTimers } from '../application';
import { HoldableTimers } from '../HoldableTimers';
import { uncaught } from '../uncaught';
import type { DeviceChannel } from './DeviceChannel';
import type { Scene } from './protocol';

const TEXTS: Readonly<Record<Scene, string>> = {
  player: '',
  application: 'Outro aplicativo',
  home: 'Tela inicial da TV',
  settings: 'Configurações da TV\n\nVoltar: Esc',
  question: 'O sistema pergunta algo e espera uma resposta\n\nPermitir: Enter · Recusar: Esc',
  standby: '',
};
const COVER_STYLE =
  'position: fixed; inset: 0; z-index: 2147483647; align-items: center; justify-content: center; color: #9aa0a6; font: 4vw sans-serif; white-space: pre-line; text-align: center;';

/**
 * What lies in front of the player on the simulated television, and what stands still behind it. A hidden page is in the
 * background too, but lives on.
 */
export class PageForeground implements ApplicationState {
  private scene: Scene = 'player';
  private readonly ordinary = new HoldableTimers();
  private readonly steady = new HoldableTimers();
  private readonly listeners = new Listeners<[string]>(uncaught);
  private readonly cover = document.createElement('div');
  private isVisiting = false;

  constructor(
    private readonly device: DeviceChannel,
    scene: Scene,
  ) {
    this.ordinary.install();
    document.body.append(this.cover);
    this.show(scene);
    device.events.on('SCENE', (change) => this.show(change.scene));
    document.addEventListener('visibilitychange', () => this.listeners.tell(this.current));
    for (const event of ['keydown', 'keyup'] as const) {
      window.addEventListener(event, (key) => this.keepKey(key), { capture: true });
    }
  }

  get current(): string {
    return this.scene === 'player' && document.visibilityState === 'visible' ? 'active' : 'background';
  }

  subscribe(listener: (state: string) => void): () => void {
    return this.listeners.add(listener);
  }

  readonly timers: SteadyTimers = {
    after: (ms, ring) => {
      const timer = this.steady.setTimeout(ring, ms);
      return () => this.steady.clearTimeout(timer);
    },
    every: (ms, ring) => {
      const timer = this.steady.setInterval(ring, ms);
      return () => this.steady.clearInterval(timer);
    },
  };

  readonly intents: Omit<Intents, 'androidApiLevel'> = {
    openApplication: (packageId) => {
      void this.device.call('intents.openApplication', packageId);
    },
    startActivity: async (action) => {
      if (this.isVisiting) throw new Error('Another visit lasts');
      this.isVisiting = true;
      try {
        await this.device.call('intents.startActivity', action);
        await this.returned();
      } finally {
        this.isVisiting = false;
      }
    },
    sendIntent: (action) => this.device.call('intents.startActivity', action),
    openOwnSettings: () =>
      this.device.call('intents.startActivity', 'android.settings.APPLICATION_DETAILS_SETTINGS'),
  };

  private show(scene: Scene): void {
    const before = this.current;
    this.scene = scene;
    const isAway = scene !== 'player';
    this.cover.textContent = TEXTS[scene];
    this.cover.style.cssText = COVER_STYLE;
    this.cover.style.display = isAway ? 'flex' : 'none';
    this.cover.style.background = scene === 'standby' ? '#000' : '#202124';
    this.ordinary.hold(isAway);
    // Asleep, nothing runs.
    this.steady.hold(scene === 'standby');
    if (this.current !== before) this.listeners.tell(this.current);
  }

  private returned(): Promise<void> {
    return new Promise((resolve) => {
      const leave = this.subscribe((state) => {
        if (state !== 'active') return;
        leave();
        resolve();
      });
    });
  }

  /** Keys are for whoever is in front. */
  private keepKey(key: KeyboardEvent): void {
    if (this.scene === 'player') return;
    key.stopImmediatePropagation();
    key.preventDefault();
    const isAnswer = key.key === 'Escape' || (key.key === 'Enter' && this.scene === 'question');
    const hasWayBack = this.scene === 'settings' || this.scene === 'question';
    if (hasWayBack && isAnswer && key.type === 'keyup') {
      void this.device.call('intents.leaveScreen', key.key === 'Enter');
    }
  }
}
