import * as v from 'valibot';

import { errorText } from '../../src/lib/errorText';
import type { DeviceMessage } from '../../src/platform/browser/protocol';
import type { Operations } from './operations';

const PageMessage = v.union([
  v.object({ id: v.number(), call: v.string(), args: v.array(v.unknown()) }),
  v.object({ cancel: v.number() }),
]);

const PROGRESS_INTERVAL_MS = 200;

/** One page's calls, whatever carries the messages. */
export class DeviceConnection {
  private readonly running = new Map<number, AbortController>();

  constructor(
    private readonly operations: Operations,
    private readonly send: (message: DeviceMessage) => void,
  ) {}

  async handle(message: unknown): Promise<void> {
    const call = v.parse(PageMessage, message);
    if ('cancel' in call) this.running.get(call.cancel)?.abort();
    else await this.answer(call);
  }

  /** The page is gone, and nobody waits for its transfers any more. */
  close(): void {
    for (const call of this.running.values()) call.abort();
  }

  private async answer({ id, call, args }: { id: number; call: string; args: unknown[] }): Promise<void> {
    const cancel = new AbortController();
    this.running.set(id, cancel);
    let toldAt = 0;
    const onProgress = (written: number, total: number | null) => {
      if (written !== total && Date.now() - toldAt < PROGRESS_INTERVAL_MS) return;
      toldAt = Date.now();
      this.send({ id, progress: { written, total } });
    };
    try {
      if (!isOperation(this.operations, call)) throw new Error(`The simulated television can't do '${call}'`);
      const result = await this.operations[call](args, { signal: cancel.signal, onProgress });
      this.send({ id, result });
    } catch (error) {
      this.send({ id, error: errorText(error) });
    } finally {
      this.running.delete(id);
    }
  }
}

function isOperation(operations: Operations, name: string): name is keyof Operations {
  return Object.hasOwn(operations, name);
}
