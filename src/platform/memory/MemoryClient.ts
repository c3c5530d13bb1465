import { failAfter } from '../../lib/failAfter';
import { sleep } from '../../lib/sleep';
import type { HttpRequest } from '../transport';
import type { MemoryServer, Transmission } from './MemoryServer';

interface Patience {
  /** For each address of a server. */
  connectMs: number;
  /** Without a byte. */
  silenceMs: number;
}

/**
 * One of a television's HTTP clients. It keeps its connection, also when that leads nowhere any more, until a request has
 * waited for as long as the client lets it: whoever gives up earlier never gets an answer there.
 */
export class MemoryClient {
  private connection: object | null = null;

  constructor(
    private readonly server: MemoryServer,
    private readonly patience: Patience,
  ) {}

  async transmit(url: string, request: HttpRequest): Promise<Transmission> {
    const { server, patience } = this;
    const { signal } = request;
    if (!this.connection) {
      // The attempt begins with the same address each time.
      const { deadAddresses } = server;
      if (deadAddresses > 0) await abortable(sleep(deadAddresses * patience.connectMs), signal);
      this.connection = server.line;
    }
    const answer =
      this.connection === server.line ? server.transmit(url, request) : new Promise<never>(() => undefined);
    return failAfter(abortable(answer, signal), patience.silenceMs, () => {
      this.connection = null;
      return new Error('Request aborted: timeout');
    });
  }
}

function abortable<T>(work: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(new Error('Request aborted'));
    if (signal?.aborted) abort();
    signal?.addEventListener('abort', abort, { once: true });
    work.then(resolve, reject);
  });
}
