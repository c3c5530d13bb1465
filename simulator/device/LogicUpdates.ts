import { randomUUID } from 'node:crypto';

import * as v from 'valibot';

import type { UpdateFetch, UpdateManifest } from '../../src/platform/updater';
import type { EntryFolder } from './EntryFolder';

const LogicUpdate = v.object({
  id: v.string(),
  createdAt: v.string(),
  version: v.string(),
  /** The television falls back to what ran before when it is false. */
  canStart: v.boolean(),
});
type LogicUpdate = v.InferOutput<typeof LogicUpdate>;

type Slot = 'offered-logic' | 'downloaded-logic' | 'running-logic' | 'failed-logic';

export interface LogicOffer {
  version: string;
  state: 'offered' | 'downloaded' | 'running' | 'failed';
}

/**
 * The updates of the player's logic, as a television's updater keeps them. Here they differ in nothing but their
 * version: the page is always the one that was built last.
 */
export class LogicUpdates {
  constructor(
    private readonly system: EntryFolder,
    private readonly packagedVersion: string,
  ) {}

  /** The last one that was published, and how far the television is with it. */
  get offer(): LogicOffer | null {
    const offered = this.read('offered-logic');
    if (!offered) return null;
    const reached = (['running', 'failed', 'downloaded'] as const).find(
      (state) => this.read(`${state}-logic`)?.id === offered.id,
    );
    return { version: offered.version, state: reached ?? 'offered' };
  }

  publish({ canStart }: { canStart: boolean }): UpdateManifest {
    const [major = '1', minor = '0', patch = '0'] = (
      (this.read('offered-logic') ?? this.read('running-logic'))?.version ?? this.packagedVersion
    ).split('.');
    const version = [major, minor, Number(patch) + 1].join('.');
    const update = { id: randomUUID(), createdAt: new Date().toISOString(), version, canStart };
    this.write('offered-logic', update);
    return update;
  }

  /** What has failed to start isn't offered again. */
  check(): UpdateManifest | null {
    const offered = this.read('offered-logic');
    const isTried = (['running-logic', 'failed-logic'] as const).some(
      (slot) => this.read(slot)?.id === offered?.id,
    );
    return isTried ? null : offered;
  }

  /** One that is held already counts as new, too. */
  fetch(): UpdateFetch {
    const offered = this.read('offered-logic');
    if (offered === null || offered.id === this.read('running-logic')?.id) return { isNew: false };
    this.write('downloaded-logic', offered);
    return { isNew: true, manifest: offered };
  }

  /** Null while the logic in the package runs. */
  get running(): UpdateManifest | null {
    return this.read('running-logic');
  }

  /** A start of the logic takes what was downloaded, if it can. */
  start(): void {
    const downloaded = this.read('downloaded-logic');
    if (downloaded && downloaded.id !== this.read('running-logic')?.id) {
      this.write(downloaded.canStart ? 'running-logic' : 'failed-logic', downloaded);
    }
  }

  private read(slot: Slot): LogicUpdate | null {
    const text = this.system.get(slot);
    return text === null ? null : v.parse(LogicUpdate, JSON.parse(text));
  }

  private write(slot: Slot, update: LogicUpdate): void {
    this.system.setMany([[slot, JSON.stringify(update)]]);
  }
}
