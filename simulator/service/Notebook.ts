import type { Message } from './Message';

export type Direction = 'sent' | 'received';

/** One message between the server and a screen, seen from the server. */
export interface Note {
  id: number;
  at: number;
  /** Null while the connection hasn't told whose it is. */
  tvId: string | null;
  direction: Direction;
  message: Message;
  /** How often this was said; the message is the latest. */
  count: number;
}

const KEPT = 200;
/** Counted on one line each, or they would soon push out everything else. */
const KEEPALIVES = new Set([
  'heartbeat',
  'heartbeat_request',
  'heartbeat_response',
  'heartbeat_update',
  'ping',
  'pong',
]);

/** The last things that were said. */
export class Notebook {
  readonly notes: Note[] = [];
  private nextId = 1;

  constructor(private readonly now: () => number) {}

  add(tvId: string | null, direction: Direction, message: Message): void {
    const isSame = (note: Note) =>
      note.message.type === message.type && note.tvId === tvId && note.direction === direction;
    const earlier = KEEPALIVES.has(message.type) ? this.notes.find(isSame) : undefined;
    if (earlier) {
      Object.assign(earlier, { at: this.now(), message, count: earlier.count + 1 });
      return;
    }
    this.notes.push({ id: this.nextId++, at: this.now(), tvId, direction, message, count: 1 });
    if (this.notes.length > KEPT) this.notes.shift();
  }
}
