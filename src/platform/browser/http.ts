import type { HttpTransport } from '../transport';
import { pageAddress } from './addresses';

/** For the headers, and again for the body. */
const LONGEST_WAIT_MS = 120_000;

/** HTTP through `fetch`. */
export const pageHttp: HttpTransport = async (url, { signal, ...request } = {}) => {
  const timeUp = new AbortController();
  const ended = AbortSignal.any(signal ? [signal, timeUp.signal] : [timeUp.signal]);
  const settle = async <T>(step: Promise<T>): Promise<T> => {
    const timer = setTimeout(() => timeUp.abort(), LONGEST_WAIT_MS);
    try {
      return await step;
    } catch (cause) {
      throw new Error(ended.aborted ? 'Request aborted' : 'Network request failed', { cause });
    } finally {
      clearTimeout(timer);
    }
  };

  const response = await settle(fetch(pageAddress(url), { ...request, signal: ended }));
  const text = () => settle(response.text());
  return {
    ok: response.ok,
    status: response.status,
    statusText: response.statusText,
    headers: response.headers,
    text,
    json: async () => JSON.parse(await text()) as unknown,
  };
};
