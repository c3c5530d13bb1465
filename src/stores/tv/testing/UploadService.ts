import type { NativeServiceTable } from '../../../platform';
import type { Television } from './Television';

const FOLDER = 'file:///data/cache/';
const PHOTO = Buffer.from('89504e470d0a1a0a', 'hex');

interface Verdict {
  ok: boolean;
  attemptsLeft: number;
  reason: string | null;
}

/**
 * The package's own server, with the phones that reach it. It outlives the logic that has started it, doesn't ask who
 * sends a file while it takes one, and tells of each file twice.
 */
export class UploadService {
  isRunning = false;
  private isOpen = false;
  private maxBytes = Infinity;
  private tickets = 0;
  private readonly waiting = new Map<string, (verdict: Verdict) => void>();

  constructor(private readonly tv: Television) {}

  provide(): void {
    this.tv.device.nativeServices.provided.LocalUploadServer = this.service;
  }

  /** The code that stands on the screen. */
  get code(): string {
    return /[A-HJ-NP-Z2-9]{3}-[A-HJ-NP-Z2-9]{3}/.exec(this.tv.text)?.[0] ?? '';
  }

  /** Null when nobody has answered. */
  async enter(code = this.code): Promise<Verdict | null> {
    if (!this.isRunning) return null;
    const ticket = `${(this.tickets += 1)}`;
    let answer: Verdict | null = null;
    this.waiting.set(ticket, (verdict) => {
      answer = verdict;
    });
    this.tv.device.nativeServices.emit('localUploadAuthAttempt', { ticket, code });
    await this.tv.pass(1000);
    return answer;
  }

  /** Whether the server has taken it. */
  async send(code = this.code, bytes: Uint8Array = PHOTO): Promise<boolean> {
    const mostBytes = Math.min(this.maxBytes, this.tv.device.files.disk.freeSpace);
    if (!this.isRunning || !this.isOpen || bytes.length > mostBytes) return false;
    const tempPath = `${FOLDER}upload${(this.tickets += 1)}`;
    this.tv.device.files.put(tempPath, bytes);
    const declaredName = `${code.replace('-', '')}foto.png`;
    const file = { tempPath, declaredType: 'image/png', declaredName, size: bytes.length };
    this.tv.device.nativeServices.emit('localUploadReceived', file);
    this.tv.device.nativeServices.emit('localUploadReceived', file);
    await this.tv.pass(1000);
    return true;
  }

  private readonly service: NativeServiceTable['LocalUploadServer'] = {
    start: async () => {
      this.isRunning = true;
      return { host: '10.0.0.7', port: 8080 };
    },
    stop: async () => {
      this.isRunning = false;
    },
    resolveAuth: async (ticket, ok, attemptsLeft, reason) =>
      this.waiting.get(ticket)?.({ ok, attemptsLeft, reason }),
    setUploadAuthorized: async (isAuthorized) => {
      this.isOpen = isAuthorized;
    },
    setPageHtml: async () => undefined,
    setMaxUploadBytes: async (bytes) => {
      this.maxBytes = bytes;
    },
  };
}
