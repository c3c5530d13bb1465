import * as v from 'valibot';

import type { Conditions } from './conditions';
import type { Message } from './Message';
import type { Direction } from './Notebook';
import { pairingTokens, reconnection } from './pairingMessages';
import type { Pairing, Screen, Screens } from './Screens';
import { respelled } from './wording';

/** The far end of one socket, as the server holds it. */
export interface Peer {
  send(text: string): void;
  close(code: number, reason: string): void;
  /** Ends the connection without a word, as a broken network does. */
  drop(): void;
}

export interface ConversationHost {
  readonly screens: Screens;
  readonly conditions: Readonly<Conditions>;
  now(): number;
  /** Hears every message. */
  heard(conversation: Conversation, direction: Direction, message: Message): void;
  ended(conversation: Conversation): void;
}

const HEARTBEAT_MS = 30_000;
const FLOOD_STEP_MS = 50;

const FrameSchema = v.looseObject({
  type: v.string(),
  data: v.optional(v.unknown()),
  timestamp: v.optional(v.string()),
  requestId: v.optional(v.string()),
});

const TvIdSchema = v.pipe(v.string(), v.regex(/^tv_[\w-]{8,64}$/));
const NamingSchema = v.looseObject({ tvId: v.string() });
const RecordSchema = v.record(v.string(), v.unknown());

/** The server's part in one connection with a screen. */
export class Conversation {
  screen: Screen | null = null;
  /** The pairing that the screen has shown a token of. */
  private provenPairing: Pairing | null = null;
  private isOpen = true;
  private readonly underWay: Message[] = [];
  private readonly heartbeat = setInterval(() => this.send({ type: 'heartbeat_request' }), HEARTBEAT_MS);
  private flooding: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly host: ConversationHost,
    private readonly peer: Peer,
  ) {}

  get isAuthenticated(): boolean {
    return this.provenPairing !== null && this.provenPairing === this.screen?.pairing;
  }

  send(message: Message): void {
    this.underWay.push(message);
    const { delayMs } = this.host.conditions;
    if (delayMs > 0) setTimeout(() => this.deliverUpTo(message), delayMs);
    else this.deliverUpTo(message);
  }

  receive(text: string): void {
    if (!this.isOpen || this.host.conditions.reachability === 'silent') return;
    const frame = parseFrame(text);
    if (!frame) return this.close(1008, 'invalid_message');
    const data = v.is(RecordSchema, frame.data) ? frame.data : {};
    const identity = typeof data['token'] === 'string' ? this.host.screens.identify(data['token']) : null;
    if (identity?.kind === 'accepted') {
      this.screen = identity.screen;
      this.provenPairing = identity.screen.pairing;
    }
    this.host.heard(this, 'received', frame);
    if (identity && identity.kind !== 'accepted') this.turnAway(identity.kind, frame.type);
    else this.answer(frame, data);
  }

  /** Messages without a meaning for the screen, as fast as told. */
  flood(perSecond: number, seconds: number): void {
    clearInterval(this.flooding);
    const end = this.host.now() + seconds * 1000;
    this.flooding = setInterval(() => {
      if (this.host.now() >= end) return clearInterval(this.flooding);
      for (let sent = 0; sent < (perSecond * FLOOD_STEP_MS) / 1000; sent++) {
        this.send({ type: 'heartbeat_update', data: { sent } });
      }
    }, FLOOD_STEP_MS);
  }

  /** Tells the screen that it was paired, which is worth a login. */
  announcePairing(message: Message): void {
    this.provenPairing = this.screen?.pairing ?? null;
    this.send(message);
  }

  close(code: number, reason: string): void {
    this.end();
    this.peer.close(code, reason);
  }

  drop(): void {
    this.end();
    this.peer.drop();
  }

  /** The connection is over, whoever ended it. */
  end(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    clearInterval(this.heartbeat);
    clearInterval(this.flooding);
    this.host.ended(this);
  }

  /** No message overtakes another on the same connection, even when the delay has ended meanwhile. */
  private deliverUpTo(message: Message): void {
    const due = this.underWay.splice(0, this.underWay.indexOf(message) + 1);
    due.forEach((each) => this.deliver(each));
  }

  private deliver(message: Message): void {
    if (!this.isOpen || this.host.conditions.reachability === 'silent') return;
    const { data } = message;
    const stamped = {
      timestamp: new Date(this.host.now()).toISOString(),
      ...message,
      ...(v.is(NamingSchema, data) && { data: { ...data, tvId: respelled(data.tvId) } }),
    };
    this.peer.send(JSON.stringify(stamped));
    this.host.heard(this, 'sent', stamped);
  }

  /** Any message may bring the screen's token, and this one wasn't good. */
  private turnAway(reason: 'expired' | 'refused' | 'removed', messageType: string): void {
    if (reason === 'removed') this.close(4001, 'tv_unpaired');
    else if (reason === 'expired') {
      this.send({ type: 'token_expired', data: { reason: 'heartbeat_reauth_failed' } });
    } else this.askForAuthentication('invalid_token', messageType);
  }

  private answer(frame: Message, data: Readonly<Record<string, unknown>>): void {
    switch (frame.type) {
      case 'authenticate':
        return this.welcome(data);
      case 'tv_code_register':
        return this.issueCode(data['tvId'], data['device_info'], (authCode, expiresIn) => ({
          type: 'success',
          data: { authCode, expiresIn, isExisting: false, tvId: data['tvId'] },
        }));
      case 'tv_register':
        return this.issueCode(data['tv_id'], data['device_info'], (code) => ({
          type: 'tv_register_response',
          data: { success: true, code },
        }));
      case 'heartbeat':
        return this.send({
          type: 'heartbeat_response',
          requestId: frame['requestId'],
          data: { ts: frame['timestamp'] },
        });
      case 'ping':
        return this.send({ type: 'pong' });
      case 'heartbeat_response':
      case 'pong':
        return;
      case 'pairing_confirmation_response':
        if (this.screen?.pairing?.result) this.send(pairingTokens(this.screen.pairing.result));
        return;
      case 'pairing_success_ack':
        return this.send({ type: 'pairing_completed', data });
      case 'tv_device_sync':
        if (this.screen && this.isAuthenticated) this.host.screens.describe(this.screen.tvId, data);
        break;
    }
    if (!this.isAuthenticated) this.askForAuthentication('connection_not_authenticated', frame.type);
  }

  private welcome(data: Readonly<Record<string, unknown>>): void {
    if (!this.screen || !this.isAuthenticated) {
      return this.askForAuthentication('missing_token', 'authenticate');
    }
    const { tvId } = this.screen;
    if (typeof data['tvId'] === 'string' && data['tvId'] !== tvId) {
      const message = 'The token belongs to another TV id';
      return this.send({
        type: 'authenticate_response',
        data: { success: false, error: 'tv_id_mismatch', jwt_tv_id: tvId, message },
      });
    }
    if (v.is(RecordSchema, data['device_info'])) this.host.screens.describe(tvId, data['device_info']);
    this.send({ type: 'authenticate_response', data: { success: true, tvId } });
    this.send(reconnection(this.screen, String(data['token'])));
  }

  private issueCode(
    tvId: unknown,
    device: unknown,
    reply: (code: string, expiresIn: number) => Message,
  ): void {
    if (!v.is(TvIdSchema, tvId)) {
      return this.send({ type: 'tv_register_response', data: { success: false, error: 'TV id inválido' } });
    }
    if (v.is(RecordSchema, device)) this.host.screens.describe(tvId, device);
    const code = this.host.screens.issueCode(tvId);
    this.screen = this.host.screens.find(tvId);
    this.send(reply(code.value, Math.round((code.expiresAt - this.host.now()) / 1000)));
  }

  private askForAuthentication(reason: string, messageType: string): void {
    this.send({ type: 'reauth_required', data: { reason, for_message_type: messageType } });
  }
}

function parseFrame(text: string): Message | null {
  try {
    const frame = v.safeParse(FrameSchema, JSON.parse(text));
    return frame.success ? frame.output : null;
  } catch {
    // Not JSON: the connection ends for it.
    return null;
  }
}
