import type { Note } from '../Notebook';
import type { StandIn } from '../StandIn';

/** A playlist made for a benchmark is no reading matter. */
const SHOWN_ITEMS = 50;

/** Everything that the dashboard page shows, as JSON. */
export function describeService(standIn: StandIn) {
  const { notes } = standIn.notebook;
  return {
    conditions: standIn.conditions,
    screens: standIn.screens.all().flatMap((screen) => {
      const connections = standIn.connections(screen.tvId);
      // A screen that was removed leaves nothing to see.
      if (connections.length === 0 && !screen.pairing) return [];
      return {
        tvId: screen.tvId,
        name: screen.name,
        code: screen.code?.value ?? null,
        isPaired: screen.pairing !== null,
        isConnected: connections.length > 0,
        activity: lastActivity(standIn, screen.tvId),
        playlist: screen.playlist.slice(0, SHOWN_ITEMS).map(({ id, title, scheduleStart }) => ({
          id,
          title,
          scheduleStart,
        })),
      };
    }),
    notes: newestFirst(notes).map(({ message, ...note }) => ({
      ...note,
      type: message.type,
      text: JSON.stringify(message, shorten, 2),
    })),
    reports: standIn.reports.all().map(({ kind, count, latest }) => ({
      kind,
      count,
      at: latest[0]?.at,
      text: latest.map(({ body }) => JSON.stringify(body, shorten, 2)).join('\n\n'),
    })),
  };
}

/** The notebook keeps the lines that it only counts on where they began. */
function newestFirst(notes: readonly Note[]): Note[] {
  return [...notes].reverse().sort((a, b) => b.at - a.at);
}

/** What the screen last said that it was doing, as "PLAYING". */
function lastActivity(standIn: StandIn, tvId: string): string | null {
  const activities = standIn.notebook.notes
    .filter((note) => note.tvId === tvId && note.direction === 'received')
    .map(({ message: { data } }) =>
      typeof data === 'object' && data !== null && 'operational_state' in data
        ? data.operational_state
        : null,
    );
  return activities.reverse().find((activity) => typeof activity === 'string') ?? null;
}

/** Tokens and file contents say nothing to a reader. */
function shorten(_key: string, value: unknown): unknown {
  return typeof value === 'string' && value.length > 200 ? `${value.slice(0, 12)}…` : value;
}
