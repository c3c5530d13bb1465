/** What travels on the socket, in both directions, as JSON text. */
export interface Message {
  readonly type: string;
  readonly data?: unknown;
  readonly [key: string]: unknown;
}
