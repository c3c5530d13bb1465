import { TVPlaylistMediaItemSchema } from '../../src/contracts/screens/playlistDelivery';
import {
  AdminMaintenanceModeRequestSchema,
  AudioControlCommandSchema,
  MediaControlCommandSchema,
} from '../../src/contracts/screens/remoteControl';
import { ConnectionRefused, decodedPath, failure, failureInBody } from './answers';
import { HEALTHY, type Conditions } from './conditions';
import { Conversation, type ConversationHost, type Peer } from './Conversation';
import { fileResponse } from './fileResponse';
import { answerMedia } from './media/answerMedia';
import { changed, samplePlaylist, type Playlist, type PlaylistChange } from './media/playlists';
import type { Message } from './Message';
import { Notebook, type Direction } from './Notebook';
import { pairingMessage } from './pairingMessages';
import { Reports } from './Reports';
import { ScreenApi } from './ScreenApi';
import type { Notes } from './ScreenMemory';
import { Screens, type Screen } from './Screens';
import { Shop } from './shop/Shop';
import { type Contract, inFull } from './wording';

/** After these a screen belongs to nobody, whether they come as a message or as the reason of a close. */
const REMOVALS = new Set([
  'tv_unpaired',
  'tv_remove_request',
  'tv_deleted_by_owner',
  'tv_deleted_remotely',
  'tv_ownership_changed',
  'tv_id_cloned_device',
]);

const LOCKS = new Set(['screen_lock_request', 'screen_unlock_request']);

/** What a dashboard may leave out of its orders comes as null. */
const ORDERS = new Map<string, Contract>([
  ['tv_maintenance_mode', AdminMaintenanceModeRequestSchema],
  ['media_control', MediaControlCommandSchema],
  ['audio_control', AudioControlCommandSchema],
]);

/**
 * A server for the player on a developer's machine and in tests, which speaks the real wire formats. Where these leave a
 * choice, it takes the less obliging form.
 *
 *     standIn.pair('123456')                    what the owner does at the dashboard; also `remove`, `sendPlaylist`
 *     standIn.changePlaylist(tvId, id, 'remove')  one item; `sendPlaylist` takes a whole list
 *     standIn.shop.setPrice('Picanha', 59.9)    the price tables and designed pages of all screens; also `choosePage`
 *     standIn.reports.of('media_playing')       what screens have told of themselves: count, latest
 *     standIn.send(tvId, { type, data })        any message, to every connection of the screen
 *     standIn.conditions.delayMs = 5000         lasting trouble: see Conditions; `recover()` ends all of it
 *     standIn.close(4429, 'too_many', tvId)     sudden trouble: also `drop`, `flood`, `expireAccessToken`;
 *                                               without a TV id it strikes every connection, as a restart does
 *     standIn.forgetConnections()               the screens aren't told
 */
export class StandIn implements ConversationHost {
  readonly conditions: Conditions = { ...HEALTHY };
  readonly screens: Screens;
  readonly shop: Shop;
  readonly notebook: Notebook;
  readonly reports: Reports;
  /** What lies on the service's hosts beside the media, under its path: packages for televisions, their pictures. */
  readonly files = new Map<string, Buffer>();
  private readonly api: ScreenApi;
  private readonly conversations = new Set<Conversation>();

  constructor(
    readonly now: () => number = () => Date.now(),
    notes: Notes = new Map<string, string>(),
  ) {
    this.screens = new Screens(this.conditions, now, notes);
    this.shop = new Shop(notes, now);
    this.notebook = new Notebook(now);
    this.reports = new Reports(now);
    this.api = new ScreenApi(this.screens, this.shop, this.reports, this.files, this.conditions, now);
  }

  /** Rejects with ConnectionRefused, or never settles, when the conditions say so. */
  async handleHttp(request: Request): Promise<Response> {
    const { reachability, delayMs, throttleS, failWith } = this.conditions;
    if (reachability === 'refuse') throw new ConnectionRefused();
    if (reachability === 'silent' || reachability === 'hang') return new Promise(() => undefined);
    if (delayMs > 0) await new Promise((resolve) => setTimeout(resolve, delayMs));
    if (throttleS !== null) return failure(429, 'Too many requests', { 'retry-after': String(throttleS) });
    if (failWith !== null) return failWith === 200 ? failureInBody() : failure(failWith);
    const path = decodedPath(request) ?? '';
    const file = this.files.get(path);
    if (file) return fileResponse(path, file, request);
    const isMedia = request.method === 'GET' && path.startsWith('/media/');
    return isMedia ? answerMedia(request, this.conditions) : this.api.answer(request);
  }

  get refusesConnections(): boolean {
    return this.conditions.reachability === 'refuse';
  }

  /** Leaves whoever wants to connect without an answer. */
  get ignoresConnections(): boolean {
    return this.conditions.reachability === 'hang';
  }

  /** A socket has opened; the caller hands on what the screen says, and tells when the socket has closed. */
  connect(peer: Peer): Conversation {
    const conversation = new Conversation(this, peer);
    this.conversations.add(conversation);
    const { throttleS } = this.conditions;
    if (throttleS !== null) {
      conversation.send({ type: 'error', code: 'RAPID_RECONNECT_THROTTLED', retry_after_s: throttleS });
      conversation.close(4429, 'rapid_reconnect');
    }
    return conversation;
  }

  heard(conversation: Conversation, direction: Direction, message: Message): void {
    const tvId = conversation.screen?.tvId ?? null;
    this.notebook.add(tvId, direction, message);
    if (direction === 'received') this.reports.hear(tvId, message);
  }

  ended(conversation: Conversation): void {
    this.conversations.delete(conversation);
  }

  /** The open connections of a screen, or of everybody. */
  connections(tvId?: string): Conversation[] {
    return [...this.conversations].filter((each) => tvId === undefined || each.screen?.tvId === tvId);
  }

  /** The owner types the code that a screen shows. Null when no screen shows it any more. */
  pair(code: string, name?: string): Screen | null {
    const screen = this.screens.pair(code, name);
    if (!screen?.pairing?.result) return null;
    const message = pairingMessage(this.conditions.pairingRoad, screen.pairing.result);
    if (message) this.connections(screen.tvId).forEach((each) => each.announcePairing(message));
    return screen;
  }

  remove(tvId: string): boolean {
    return this.send(tvId, { type: 'tv_unpaired', data: { reason: 'removed_by_owner' } });
  }

  /** Changes what the screen plays, and tells it so. */
  sendPlaylist(
    tvId: string,
    {
      isEmpty = false,
      medias = isEmpty ? [] : samplePlaylist(),
    }: { isEmpty?: boolean; medias?: Playlist } = {},
  ): boolean {
    const screen = this.screens.find(tvId);
    if (screen) this.screens.change(screen, { playlist: medias });
    const items = medias.map(inFull(TVPlaylistMediaItemSchema));
    return this.send(tvId, {
      type: 'medias_updated',
      data: { medias: items, syncId: `sync_${this.now()}` },
    });
  }

  /** False when the screen has no such item, or isn't connected. */
  changePlaylist(tvId: string, id: string, change: PlaylistChange): boolean {
    const medias = changed(this.screens.find(tvId)?.playlist ?? [], id, change, this.now());
    return medias !== null && this.sendPlaylist(tvId, { medias });
  }

  /** False when the screen isn't connected: nothing is kept for later. */
  send(tvId: string, message: Message): boolean {
    const connections = this.connections(tvId);
    const { type, data } = message;
    const contract = ORDERS.get(type);
    const addressed =
      data && typeof data === 'object'
        ? { ...message, data: { tvId, ...(contract ? inFull(contract)(data) : data) } }
        : message;
    const screen = this.screens.find(tvId);
    if (screen && LOCKS.has(type)) screen.isLocked = type === 'screen_lock_request';
    connections.forEach((each) => each.send(addressed));
    if (REMOVALS.has(type)) this.screens.remove(tvId);
    return connections.length > 0;
  }

  close(code: number, reason = '', tvId?: string): void {
    for (const connection of this.connections(tvId)) {
      if (code === 4001 && REMOVALS.has(reason) && connection.screen) {
        this.screens.remove(connection.screen.tvId);
      }
      connection.close(code, reason);
    }
  }

  drop(tvId?: string): void {
    this.connections(tvId).forEach((each) => each.drop());
  }

  /** A provider between the two has lost the connections, and tells neither end: for the screens they are still open. */
  forgetConnections(): void {
    this.connections().forEach((each) => each.end());
  }

  /** Messages without a meaning for the screen, as fast as told. */
  flood(perSecond: number, seconds: number, tvId?: string): void {
    this.connections(tvId).forEach((each) => each.flood(perSecond, seconds));
  }

  /** From now on the screen's access token counts as expired, whatever it says itself. */
  expireAccessToken(tvId: string): void {
    this.screens.expireAccessToken(tvId);
  }

  recover(): void {
    Object.assign(this.conditions, HEALTHY);
  }
}
