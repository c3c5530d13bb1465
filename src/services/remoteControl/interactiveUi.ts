/** The screens that use the direction keys themselves. While one of them is shown, the hidden sequences rest. */
import { errorText } from '../../lib/errorText';
import { Listeners } from '../../lib/Listeners';
import { getLogger } from '../logging/getLogger';
import type { KeyListener } from './KeyStack';

const log = getLogger('interactive-ui-registry');

/** The question for what the screen is. */
export const CHOICE_UI = 'welcome-screen';

export class InteractiveUis {
  private readonly ids = new Set<string>();
  private readonly listeners = new Listeners<[hasAny: boolean]>((error) =>
    log.error('Listener do registry falhou', { error: errorText(error) }),
  );

  /** Returns the release. */
  readonly register = (id: string): (() => void) => {
    let isHeld = true;
    this.ids.add(id);
    log.debug('UI interativa registrada', { id, count: this.ids.size });
    this.listeners.tell(this.hasAny());
    return () => {
      if (!isHeld) return;
      isHeld = false;
      this.ids.delete(id);
      log.debug('UI interativa liberada', { id, count: this.ids.size });
      this.listeners.tell(this.hasAny());
    };
  };

  readonly hasAny = (): boolean => this.ids.size > 0;

  /** In the order in which they registered. */
  readonly active = (): string[] => [...this.ids];

  readonly subscribe = (listener: (hasAny: boolean) => void): (() => void) => this.listeners.add(listener);

  /**
   * Lies right above the hidden sequences. Only playPause gets past it: whoever has moved a television must reach its new
   * network from everywhere.
   */
  readonly keys: KeyListener = {
    onPress: (eventType) => {
      if (!this.hasAny() || eventType === 'playPause') return false;
      log.debug('UI interativa em foco - combos suspensos', { eventType, ids: this.active() });
      return true;
    },
  };
}

export const interactiveUis = new InteractiveUis();

export const {
  register: registerInteractiveUi,
  hasAny: hasInteractiveUi,
  active: getActiveInteractiveUis,
  subscribe: subscribeInteractiveUi,
} = interactiveUis;
