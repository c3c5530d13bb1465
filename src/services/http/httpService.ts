/** The screen's access to the server's REST interface. */
import { API_CONFIG } from '../../constants/apiConfig';
import { asRecord, asText, isRecord } from '../../lib/records';
import { device, type HttpResponse, type HttpTransport } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { type Screen, screen } from '../screen';
import { HttpError } from './HttpError';
import { extractArrayFromResponse, reportContractBreaches } from './mediaList';
import { toPriceTableRecord, type PriceTableRecord } from './priceTable';
import { parseTvGoneReason } from './tvGoneReason';

export type { PriceTableRecord } from './priceTable';

type Headers = Readonly<Record<string, string>>;

export interface RequestOptions {
  method?: string;
  headers?: Headers;
  body?: string;
  /** For the whole answer. */
  timeoutMs?: number;
  /** Without the screen's token, and without what follows when the server refuses one. */
  isAnonymous?: boolean;
}

const log = getLogger('http');

const USUAL_LIMIT_MS = 30_000;

/** What an answer without a body is read as. */
const NO_CONTENT = {};

export class HttpService {
  private onUnauthorized: (() => void) | null = null;
  private onTvGone: ((reason: string) => void) | null = null;

  constructor(
    private readonly send: HttpTransport = device.http,
    private readonly owner: Pick<Screen, 'token'> & Partial<Pick<Screen, 'isOnItsOwn'>> = screen,
    private readonly baseURL = API_CONFIG.apiBaseUrl,
  ) {}

  /** Called after the server has refused the screen's token. */
  setOnUnauthorized(callback: () => void): void {
    this.onUnauthorized = callback;
  }

  /** Called after the server has said that it no longer knows this screen. */
  setOnTvGone(callback: (reason: string) => void): void {
    this.onTvGone = callback;
  }

  /**
   * Takes a path or an absolute URL. Rejects with an `HttpError` for whatever the server answers but a success, and
   * with another error when it wasn't reached, or not in time.
   */
  async request(
    pathOrUrl: string,
    {
      method = 'GET',
      headers = {},
      body,
      timeoutMs = USUAL_LIMIT_MS,
      isAnonymous = false,
    }: RequestOptions = {},
  ): Promise<unknown> {
    const url = pathOrUrl.startsWith('http') ? pathOrUrl : this.baseURL + pathOrUrl;
    if (this.owner.isOnItsOwn && originOf(url) === originOf(this.baseURL)) {
      throw new Error('A tela não usa uma conta');
    }
    // Another host must neither see the token nor decide what becomes of this screen.
    const isOurs = !isAnonymous && originOf(url) === originOf(this.baseURL);
    const sentToken = isOurs ? this.owner.token : null;

    const abort = new AbortController();
    const timer = setTimeout(() => abort.abort(), timeoutMs);
    try {
      const response = await this.send(url, {
        method,
        headers: buildHeaders(headers, sentToken),
        ...(body !== undefined && { body }),
        signal: abort.signal,
      });
      if (response.ok) {
        if (response.status === 204) return NO_CONTENT;
        return await (isJson(response) ? response.json() : response.text());
      }
      const { status, statusText } = response;
      const text = await response.text().catch(() => '');
      const isFromApi = isApiAnswer(response, text);
      if (isOurs && isFromApi) this.react(status, text, sentToken);
      throw new HttpError(status, statusText, text, isFromApi);
    } finally {
      clearTimeout(timer);
    }
  }

  postJson(
    path: string,
    body: unknown,
    options: Omit<RequestOptions, 'method' | 'body'> = {},
  ): Promise<unknown> {
    return this.request(path, { ...options, method: 'POST', body: JSON.stringify(body) });
  }

  /** The items of the screen's playlist, as the server sent them. */
  async getMediaList(): Promise<unknown[]> {
    log.info('Fetching TV playlist from /api/media (tv-only)');
    const body = await this.getContent('/api/media');
    const items = extractArrayFromResponse(body);
    // Taken for an empty playlist, such an answer would clear the screen.
    if (!items) {
      log.error(`Resposta inválida do servidor - não é um array: ${typeof body}`);
      throw new Error(`Resposta inválida do servidor: esperado array, recebido ${typeof body}`);
    }
    reportContractBreaches(body, items);
    return items;
  }

  async getPriceTable(tvId: string): Promise<PriceTableRecord> {
    log.info('Fetching price table', { tvId });
    return toPriceTableRecord(await this.getContent('/api/tvs/tv/price-table'));
  }

  /** The layout document, or null when the screen has none. */
  async getEditorLayout(tvId: string): Promise<unknown> {
    log.info('Fetching editor layout', { tvId });
    const answer = await this.getContent('/api/tvs/tv/editor/layout');
    const { schemaData, schema_data: otherData, tvId: answeredFor } = asRecord(answer);
    // Which may leave out what there isn't. A portal's page must not end the layout on the screen.
    const isOurs = [schemaData, otherData, asText(answeredFor)].some((field) => field !== undefined);
    if (!isOurs && answer !== NO_CONTENT) throw new Error('Invalid editor layout response');
    return schemaData ?? otherData ?? null;
  }

  /** What the screen is to show. A success may say in its body that the server has failed, beside data that is empty. */
  private async getContent(path: string): Promise<unknown> {
    const body = await this.request(path);
    const { success, message } = asRecord(body);
    if (success === false) throw new Error(`O servidor falhou: ${asText(message) ?? path}`);
    return body;
  }

  private react(status: number, text: string, sentToken: string | null): void {
    // A late word about an old token says nothing about the one that has replaced it.
    if (sentToken !== this.owner.token) return;
    if ((status === 401 || status === 403) && sentToken) {
      log.warn(`HTTP ${status} — token recusado`);
      this.onUnauthorized?.();
    }
    const reason = status === 410 ? parseTvGoneReason(text) : null;
    if (reason === null) return;
    log.warn('HTTP 410 unpaired — TV removida no servidor', { reason });
    this.onTvGone?.(reason);
  }
}

/** Whether our server speaks. A portal or a firewall answers in its place with pages, whatever their status. */
function isApiAnswer(response: Pick<HttpResponse, 'headers'>, text: string): boolean {
  if (!isJson(response)) return false;
  try {
    return isRecord(JSON.parse(text));
  } catch {
    return false;
  }
}

function isJson({ headers }: Pick<HttpResponse, 'headers'>): boolean {
  return headers.get('content-type')?.includes('application/json') ?? false;
}

function buildHeaders(extra: Headers, token: string | null): Headers {
  return {
    'Content-Type': 'application/json',
    ...extra,
    ...(token && { Authorization: `Bearer ${token}` }),
  };
}

function originOf(url: string): string | null {
  try {
    return new URL(url).origin;
  } catch {
    return null;
  }
}

export const httpService = new HttpService();
