import { lowerCaseNames } from '../lowerCaseNames';
import type { HttpRequest, HttpResponse, HttpTransport } from '../transport';
import { MemoryClient } from './MemoryClient';

export interface ServedRequest {
  url: string;
  method: string;
  /** Names in lower case. */
  headers: Readonly<Record<string, string>>;
  body: string | FormData | undefined;
}

export interface ServerAnswer {
  status?: number;
  statusText?: string;
  headers?: Readonly<Record<string, string>>;
  /** A text or bytes as they are; anything else is sent as JSON. */
  body?: unknown;
  /** The connection is lost after this many bytes of the body. */
  breakAfter?: number;
}

type Answering = ServerAnswer | ((request: ServedRequest) => ServerAnswer | Promise<ServerAnswer>);

interface Route {
  url: string | RegExp;
  answering: Answering;
}

/** An answer on its way to the device. */
export interface Transmission {
  status: number;
  statusText: string;
  /** Names in lower case. */
  headers: Readonly<Record<string, string>>;
  bytes: Uint8Array;
  isBroken: boolean;
}

/** The internet as a memory device sees it: every address that has no answer is out of reach. */
export class MemoryServer {
  readonly requests: ServedRequest[] = [];
  isReachable = true;
  /** So many of a server's addresses are tried before one where somebody is. Each new connection costs the wait for them. */
  deadAddresses = 0;
  /** What connections lead over. */
  line = {};
  private routes: Route[] = [];
  private readonly client = new MemoryClient(this, { connectMs: 5_000, silenceMs: 25_000 });

  /** Answers every request to the address, given whole or as a pattern. The newest rule for an address holds. */
  answer(url: string | RegExp, answering: Answering): void {
    this.routes.unshift({ url, answering });
  }

  /** Never answers: only an abort or the caller's own time-out ends such a request. */
  hang(url: string | RegExp): void {
    this.answer(url, () => new Promise(() => undefined));
  }

  /** The provider forgets the connections that are open, and tells neither end. */
  loseLine(): void {
    this.line = {};
  }

  reset(): void {
    this.routes = [];
    this.requests.length = 0;
    this.isReachable = true;
    this.deadAddresses = 0;
  }

  readonly send: HttpTransport = async (url, request = {}) =>
    toResponse(await this.client.transmit(url, request));

  async transmit(
    url: string,
    { method = 'GET', headers = {}, body, signal }: HttpRequest,
  ): Promise<Transmission> {
    const request = { url, method, headers: lowerCaseNames(headers), body };
    if (signal?.aborted) throw new Error('Request aborted');
    this.requests.push(request);
    const route = this.routes.find((each) =>
      typeof each.url === 'string' ? each.url === url : each.url.test(url),
    );
    if (!this.isReachable) throw new Error('Network request failed');
    if (!route) throw new Error(`Network request failed: the test has no answer to ${method} ${url}`);
    const { answering } = route;
    const answer = typeof answering === 'function' ? await answering(request) : answering;
    return toTransmission(answer);
  }
}

function toTransmission({
  status = 200,
  statusText = '',
  headers = {},
  body,
  breakAfter,
}: ServerAnswer): Transmission {
  const isJson = body !== undefined && typeof body !== 'string' && !(body instanceof Uint8Array);
  const bytes = body instanceof Uint8Array ? body : Buffer.from(isJson ? JSON.stringify(body) : (body ?? ''));
  const type = isJson ? { 'content-type': 'application/json' } : {};
  return {
    status,
    statusText,
    headers: { ...type, 'content-length': String(bytes.length), ...lowerCaseNames(headers) },
    bytes: bytes.subarray(0, breakAfter),
    isBroken: breakAfter !== undefined,
  };
}

function toResponse({ status, statusText, headers, bytes, isBroken }: Transmission): HttpResponse {
  const text = async () => {
    if (isBroken) throw new Error('Network request failed');
    return Buffer.from(bytes).toString();
  };
  return {
    ok: status >= 200 && status < 300,
    status,
    statusText,
    headers: { get: (name) => headers[name.toLowerCase()] ?? null },
    text,
    json: async () => JSON.parse(await text()) as unknown,
  };
}
