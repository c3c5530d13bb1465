type ConnectionPhase =
  /** On purpose, or never asked for: nothing brings it back but `connect`. */
  | 'closed'
  /** For the next attempt. */
  | 'waiting'
  | 'connecting'
  /** It may still turn out to be of no use. */
  | 'open'
  /** It has held for a while, and carries work of its own. */
  | 'stable';

/** How the screen stands with its server. The socket service owns the one record; everybody else reads it. */
export interface Connection {
  readonly phase: ConnectionPhase;
  /** Attempts since a connection last held. */
  readonly attempts: number;
  /** Of a stable connection, for the log. */
  readonly id: string | null;
}

export const NO_CONNECTION: Connection = { phase: 'closed', attempts: 0, id: null };

export const isOpen = ({ phase }: Connection): boolean => phase === 'open' || phase === 'stable';
