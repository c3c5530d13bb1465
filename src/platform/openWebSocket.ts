import type { Socket } from './transport';

/** A socket of the runtime's own `WebSocket`, which televisions and browsers both have. */
export function openWebSocket(url: string): Socket {
  const inner = new WebSocket(url);
  let isLetGo = false;
  let hasFailed = false;
  const socket: Socket = {
    get readyState() {
      return inner.readyState;
    },
    onopen: null,
    onmessage: null,
    onerror: null,
    onclose: null,
    send: (text) => inner.send(text),
    close() {
      isLetGo = true;
      inner.close();
    },
  };
  inner.onopen = (event) => {
    // Closed while it was connecting, a television's socket opens all the same and would stay open.
    if (isLetGo) inner.close();
    else socket.onopen?.(event);
  };
  inner.onmessage = (event) => socket.onmessage?.(event);
  inner.onerror = () => {
    hasFailed = true;
  };
  inner.onclose = (event) => {
    // A television gives the reason only here, at once after the error.
    if (hasFailed) socket.onerror?.({ type: 'error', message: event.reason || 'Connection failed' });
    socket.onclose?.(event);
  };
  return socket;
}
