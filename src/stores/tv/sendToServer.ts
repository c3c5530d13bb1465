import type { GetTVStore } from './state';

/** Sends a message on the screen's connection. False when there is none, or when it didn't take the message. */
export function sendToServer(
  get: GetTVStore,
  type: string,
  data: unknown,
  timestamp = new Date().toISOString(),
): boolean {
  return get()._webSocketService?.sendMessage({ type, data, timestamp }) ?? false;
}
