/** The marks by which lines of one start, and of one series of starts, are found again among all the others. */
import { device, type KeyValueStore } from '../../platform';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';

export interface LogContext {
  /** New with each start of the player's logic. */
  readonly bootId: string;
  /** Outlives starts; equals `bootId` until it has been read. */
  readonly sessionId: string;
}

const SESSION_KEY = ACCOUNT_KEYS.LOG_SESSION;

const bootId = createId('b');
let context: LogContext = { bootId, sessionId: bootId };
let isInitialized = false;

export function getLogContext(): LogContext {
  return context;
}

/** Finds the persisted session or starts one. A store that fails costs the session's length, never a line. */
export async function initLogContext(storage: KeyValueStore = device.storage): Promise<LogContext> {
  if (isInitialized) return context;
  try {
    const stored = await storage.get(SESSION_KEY);
    if (isInitialized) return context;
    context = { bootId, sessionId: stored || createId('s') };
    if (!stored) await storage.set(SESSION_KEY, context.sessionId);
  } catch {
    // The logger can't report a failure of its own store.
  }
  isInitialized = true;
  return context;
}

/** Begins a new series of starts, at once. */
export async function resetLogSession(storage: KeyValueStore = device.storage): Promise<void> {
  context = { bootId, sessionId: createId('s') };
  isInitialized = true;
  try {
    await storage.set(SESSION_KEY, context.sessionId);
  } catch {
    // As above: the next start then goes on with the old one.
  }
}

function createId(prefix: string): string {
  return `${prefix}_${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`;
}
