export interface HttpRequest {
  method?: string;
  headers?: Readonly<Record<string, string>>;
  body?: string | FormData;
  signal?: AbortSignal;
}

export interface HttpResponse {
  readonly ok: boolean;
  readonly status: number;
  readonly statusText: string;
  readonly headers: { get(name: string): string | null };
  text(): Promise<string>;
  json(): Promise<unknown>;
}

/**
 * Sends a request and resolves when the answer's headers are there, on some devices all of it. A text as the body
 * needs a `Content-Type`. Its error texts are an interface: one that was aborted contains "aborted", one that the
 * network lost contains "network request failed" (in any letter case).
 */
export type HttpTransport = (url: string, request?: HttpRequest) => Promise<HttpResponse>;

export const SOCKET_STATE = { CONNECTING: 0, OPEN: 1, CLOSING: 2, CLOSED: 3 } as const;

export interface SocketCloseEvent {
  code?: number;
  reason?: string;
  wasClean?: boolean;
}

/** One WebSocket. It still delivers its close event after its owner has let it go. */
export interface Socket {
  readonly readyState: number;
  onopen: ((event: unknown) => void) | null;
  onmessage: ((event: { data: unknown }) => void) | null;
  onerror: ((event: unknown) => void) | null;
  onclose: ((event: SocketCloseEvent) => void) | null;
  send(text: string): void;
  close(): void;
}

/** May throw when the address can't be used. */
export type SocketOpener = (url: string) => Socket;
