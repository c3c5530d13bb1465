const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];
const UTC = 'UTC';

/** What a calendar and a clock on the wall show. */
export interface WallTime {
  /** 0 is Monday. */
  weekday: number;
  /** Of the day: 0 to 1439. */
  minutes: number;
}

const HOUR_MS = 3_600_000;

/**
 * The hours from UTC in the zones for which Brazil has abolished summer time in 2019. Android 9 and older don't know that:
 * from November to February, their clock is one hour ahead of the shop's.
 */
const WITHOUT_SUMMER_TIME: Partial<Record<string, number>> = {
  'America/Sao_Paulo': -3,
  'Brazil/East': -3,
  'America/Campo_Grande': -4,
  'America/Cuiaba': -4,
};

const formats = new Map<string, Intl.DateTimeFormat>();

/** In that time zone; in UTC with one that the device doesn't know. */
export function wallTime(instant: number, zone: string): WallTime {
  const hours = WITHOUT_SUMMER_TIME[zone];
  if (hours !== undefined) return wallTime(instant + hours * HOUR_MS, UTC);
  const [, weekday = '', hour, minute] = /^(\w+)\D+(\d+):(\d+)/.exec(formatFor(zone).format(instant)) ?? [];
  // Some devices call midnight 24.
  return {
    weekday: Math.max(0, WEEKDAYS.indexOf(weekday)),
    minutes: (Number(hour) % 24) * 60 + Number(minute),
  };
}

/** A television takes milliseconds to make one. */
function formatFor(zone: string): Intl.DateTimeFormat {
  const known = formats.get(zone);
  if (known) return known;
  const format = makeFormat(zone);
  formats.set(zone, format);
  return format;
}

function makeFormat(timeZone: string): Intl.DateTimeFormat {
  try {
    return new Intl.DateTimeFormat('en-US', {
      timeZone,
      weekday: 'short',
      hour: '2-digit',
      minute: '2-digit',
      hour12: false,
    });
  } catch {
    return formatFor(UTC);
  }
}
