import type { TVStoreApi } from './state';

/** Sends a message on the screen's connection. False when there is none, or when it didn't take the message. */
export function sendToServer(
  store: TVStoreApi,
  type: string,
  data: unknown,
  timestamp = new Date().toISOString(),
): boolean {
  return store.getState()._webSocketService?.sendMessage({ type, data, timestamp }) ?? false;
}
