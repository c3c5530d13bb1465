import * as v from 'valibot';

import type { Note } from '../../service/Notebook';
import type { StandIn } from '../../service/StandIn';

/** A playlist made for a benchmark is no reading matter. */
const SHOWN_ITEMS = 50;

const LogSchema = v.object({
  logs: v.array(
    v.object({
      timestamp: v.string(),
      level: v.string(),
      tag: v.string(),
      message: v.string(),
      data: v.optional(v.unknown(), {}),
    }),
  ),
});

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
        pictureTakenAt: screen.pictureTakenAt,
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
      text: latest.map(({ body }) => readable(body)).join('\n'),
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

/** A log as lines, the newest first; everything else as it came. */
function readable(body: unknown): string {
  const { success, output } = v.safeParse(LogSchema, body);
  if (!success) return `${JSON.stringify(body, shorten, 2)}\n`;
  return output.logs
    .map(({ timestamp, level, tag, message, data }) => {
      const time = new Date(timestamp).toLocaleTimeString('pt-BR');
      // The names of the run are on every line.
      const details = JSON.stringify(data, (key, value) =>
        key.startsWith('_') ? undefined : shorten(key, value),
      );
      return `${time} ${level.padEnd(5)} ${tag}: ${message}${details === '{}' ? '' : ` ${details}`}`;
    })
    .reverse()
    .join('\n');
}

/** Tokens and file contents say nothing to a reader. */
function shorten(_key: string, value: unknown): unknown {
  return typeof value === 'string' && value.length > 200 ? `${value.slice(0, 12)}…` : value;
}
