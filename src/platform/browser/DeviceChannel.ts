import { HoldableTimers } from '../HoldableTimers';
import { NamedEvents } from '../NamedEvents';
import { SOCKET_STATE, type Socket } from '../transport';
import type { Arguments, DeviceEvents, DeviceMessage, OperationName, PageMessage, Result } from './protocol';

export interface CallOptions {
  /** The call fails after this long without an answer or progress. */
  timeoutMs?: number;
  signal?: AbortSignal | undefined;
  onProgress?: ((written: number, total: number | null) => void) | undefined;
}

interface WaitingCall {
  message: PageMessage;
  isSent: boolean;
  resolve(result: unknown): void;
  reject(reason: string): void;
  progress(written: number, total: number | null): void;
}

const CALL_TIMEOUT_MS = 30_000;
const RECONNECT_MS = 500;

/**
 * The page's line to the device process. Calls made while the simulator is away wait for it to come back, and every
 * call settles.
 */
export class DeviceChannel {
  readonly events = new NamedEvents<DeviceEvents>();
  /** The player's own stand still behind another application. */
  private readonly timers = new HoldableTimers();
  private readonly calls = new Map<number, WaitingCall>();
  private lastId = 0;
  private socket: Socket;

  constructor(private readonly open: () => Socket) {
    this.socket = this.connect();
  }

  call<Name extends OperationName>(name: Name, ...args: Arguments<Name>): Promise<Result<Name>> {
    return this.follow({}, name, ...args);
  }

  /** A call that may take long. */
  follow<Name extends OperationName>(
    { timeoutMs = CALL_TIMEOUT_MS, signal, onProgress }: CallOptions,
    name: Name,
    ...args: Arguments<Name>
  ): Promise<Result<Name>> {
    const id = (this.lastId += 1);
    return new Promise<Result<Name>>((resolve, reject) => {
      const end = (settle: () => void) => {
        this.timers.clearTimeout(timer);
        signal?.removeEventListener('abort', abort);
        this.calls.delete(id);
        settle();
      };
      const giveUp = (reason: string) => {
        end(() => reject(new Error(reason)));
        this.post({ cancel: id });
      };
      const abort = () => giveUp(`${name} aborted`);
      const startTimer = () =>
        this.timers.setTimeout(() => giveUp(`${name}: no answer for ${timeoutMs} ms`), timeoutMs);

      let timer = startTimer();
      this.calls.set(id, {
        message: { id, call: name, args },
        isSent: false,
        // The device process answers by the same types.
        resolve: (result) => end(() => resolve(result as Result<Name>)),
        reject: (reason) => end(() => reject(new Error(reason))),
        progress: (written, total) => {
          this.timers.clearTimeout(timer);
          timer = startTimer();
          onProgress?.(written, total);
        },
      });
      signal?.addEventListener('abort', abort);
      if (signal?.aborted) abort();
      else this.sendCalls();
    });
  }

  private connect(): Socket {
    const socket = this.open();
    socket.onopen = () => this.sendCalls();
    socket.onmessage = ({ data }) => this.hear(JSON.parse(String(data)) as DeviceMessage);
    socket.onclose = () => {
      // Nobody knows whether these were carried out; the others were not, and wait for the next connection.
      for (const call of [...this.calls.values()]) {
        if (call.isSent) call.reject('The connection to the simulated device was lost');
      }
      this.timers.setTimeout(() => (this.socket = this.connect()), RECONNECT_MS);
    };
    return socket;
  }

  private hear(message: DeviceMessage): void {
    if ('event' in message) {
      this.events.emit(message.event, message.payload);
      return;
    }
    const call = this.calls.get(message.id);
    if (!call) return;
    if ('progress' in message) call.progress(message.progress.written, message.progress.total);
    else if ('error' in message) call.reject(message.error);
    else call.resolve(message.result);
  }

  private sendCalls(): void {
    for (const call of this.calls.values()) {
      if (!call.isSent) call.isSent = this.post(call.message);
    }
  }

  private post(message: PageMessage): boolean {
    if (this.socket.readyState !== SOCKET_STATE.OPEN) return false;
    this.socket.send(JSON.stringify(message));
    return true;
  }
}
