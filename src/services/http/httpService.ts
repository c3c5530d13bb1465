/** The screen's access to the server's REST interface. */
import { API_CONFIG } from '../../constants/apiConfig';
import { asRecord } from '../../lib/records';
import { device, type HttpTransport } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { extractArrayFromResponse, reportContractBreaches } from './mediaList';
import { toPriceTableRecord, type PriceTableRecord } from './priceTable';
import { parseTvGoneReason } from './tvGoneReason';

export type { PriceTableRecord, PriceTableSection } from './priceTable';

type Headers = Readonly<Record<string, string>>;

export interface RequestOptions {
  method?: string;
  headers?: Headers;
  body?: string;
}

const log = getLogger('http');

export class HttpService {
  private token: string | null = null;
  private onUnauthorized: (() => void) | null = null;
  private onTvGone: ((reason: string) => void) | null = null;

  constructor(
    private readonly send: HttpTransport = device.http,
    private readonly baseURL = API_CONFIG.apiBaseUrl,
    private readonly timeout = 30_000,
  ) {}

  /** Called after the server has refused the token. */
  setOnUnauthorized(callback: () => void): void {
    this.onUnauthorized = callback;
  }

  /** Called after the server has said that it no longer knows this screen. */
  setOnTvGone(callback: (reason: string) => void): void {
    this.onTvGone = callback;
  }

  setAuthToken(token: string | null): void {
    this.token = token;
    log.info(token ? 'Auth token set' : 'Auth token cleared');
  }

  getAuthToken(): string | null {
    return this.token;
  }

  getAuthTokenInfo(): { hasToken: boolean; tokenLength: number } {
    return { hasToken: this.hasAuthToken(), tokenLength: this.token?.length ?? 0 };
  }

  hasAuthToken(): boolean {
    return Boolean(this.token);
  }

  /**
   * Takes a path or an absolute URL. Callers read the error's text: "HTTP 404 Not Found - …" for a refusal, "aborted"
   * in it after a time-out, "network request failed" when the connection was lost.
   */
  async request(
    pathOrUrl: string,
    { method = 'GET', headers = {}, body }: RequestOptions = {},
  ): Promise<unknown> {
    const url = pathOrUrl.startsWith('http') ? pathOrUrl : this.baseURL + pathOrUrl;
    // Another host must neither see the token nor decide what becomes of this screen.
    const isApi = originOf(url) === originOf(this.baseURL);
    const sentToken = isApi ? this.token : null;

    const abort = new AbortController();
    const timer = setTimeout(() => abort.abort(), this.timeout);
    try {
      const response = await this.send(url, {
        method,
        headers: buildHeaders(headers, sentToken),
        ...(body !== undefined && { body }),
        signal: abort.signal,
      });
      if (response.ok) {
        if (response.status === 204) return {};
        const isJson = response.headers.get('content-type')?.includes('application/json');
        return await (isJson ? response.json() : response.text());
      }

      const { status, statusText } = response;
      if (isApi && (status === 401 || status === 403)) this.dropRefusedToken(status, sentToken);
      const text = await response.text().catch(() => '');
      if (isApi && status === 410) this.reportTvGone(text);
      throw new Error(`HTTP ${status} ${statusText} - ${text}`);
    } finally {
      clearTimeout(timer);
    }
  }

  postJson(path: string, body: unknown, headers: Headers = {}): Promise<unknown> {
    return this.request(path, { method: 'POST', headers, body: JSON.stringify(body) });
  }

  /** The items of the screen's playlist, as the server sent them. */
  async getMediaList(): Promise<unknown[]> {
    log.info('Fetching TV playlist from /api/media (tv-only)');
    const body = await this.request('/api/media');
    const items = extractArrayFromResponse(body);
    // Taken for an empty playlist, such an answer would clear the screen.
    if (!items) throw new Error(`Resposta inválida do servidor: esperado array, recebido ${typeof body}`);
    reportContractBreaches(body, items);
    return items;
  }

  async getPriceTable(tvId: string): Promise<PriceTableRecord> {
    log.info('Fetching price table', { tvId });
    return toPriceTableRecord(await this.request('/api/tvs/tv/price-table'));
  }

  /** The layout document, or null. */
  async getEditorLayout(tvId: string): Promise<unknown> {
    log.info('Fetching editor layout', { tvId });
    const body = asRecord(await this.request('/api/tvs/tv/editor/layout'));
    return body['schemaData'] ?? body['schema_data'] ?? null;
  }

  private dropRefusedToken(status: number, refused: string | null): void {
    // A late refusal of an old token says nothing about the one that has replaced it.
    if (this.token === refused) this.token = null;
    log.warn(`HTTP ${status} — clearing stale token`);
    this.onUnauthorized?.();
  }

  private reportTvGone(body: string): void {
    const reason = parseTvGoneReason(body);
    if (reason === null) return;
    log.warn('HTTP 410 unpaired — TV removida no servidor', { reason });
    this.onTvGone?.(reason);
  }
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
