const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];
const UTC = 'UTC';

/** What a calendar and a clock on the wall show. */
export interface WallTime {
  /** 0 is Monday. */
  weekday: number;
  /** Of the day: 0 to 1439. */
  minutes: number;
}

const formats = new Map<string, Intl.DateTimeFormat>();

/** In that time zone; in UTC with one that the device doesn't know. */
export function wallTime(instant: number, zone: string): WallTime {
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
