import type { Connection } from './connection';

/** Every frame, in both directions, is the JSON text of one of these. */
export interface SocketEnvelope {
  type: string;
  data?: unknown;
  /** ISO 8601, UTC. */
  timestamp?: string;
  /** Only on the client's heartbeat, whose answer repeats it. */
  requestId?: string;
}

/** An accepted incoming frame: the envelope and whatever else the server put beside it. */
export type IncomingMessage = SocketEnvelope & { readonly [key: string]: unknown };

/** As much of the socket service as those need who work on its connection. */
export interface SocketLink {
  readonly connection: Connection;
  isConnectedWs(): boolean;
  sendMessage(envelope: SocketEnvelope): boolean;
}
