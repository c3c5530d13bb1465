import { type Screen, screen as nobody } from '../../screen';
import type { Connection } from '../connection';
import type { SocketEnvelope, SocketLink } from '../socketTypes';
import { TimerManager } from '../TimerManager';

type Mutable<T> = { -readonly [Key in keyof T]: T[Key] };

class TestLink implements SocketLink {
  connection: Connection = { phase: 'stable', attempts: 0, id: '1-0' };
  isConnected = true;
  accepts = true;
  readonly sent: SocketEnvelope[] = [];

  isConnectedWs(): boolean {
    return this.isConnected;
  }

  sendMessage(envelope: SocketEnvelope): boolean {
    if (this.accepts) this.sent.push(envelope);
    return this.accepts;
  }
}

/** A paired screen that plays, and a link that keeps what it is given to send. A test changes either as it goes. */
export function linkedScreen() {
  const screen: Mutable<Screen> = {
    ...nobody,
    tvId: 'tv-1',
    token: 'jwt',
    isAuthenticated: true,
    canReport: true,
    activity: { operationalState: 'PLAYING', currentMediaId: 'm1', isPlaying: true },
  };
  const link = new TestLink();
  return { screen, link, sent: link.sent, timers: new TimerManager() };
}
