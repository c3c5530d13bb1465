/** What somebody who watches this screen's log wants to see; what is absent doesn't restrict. */
export interface LogStreamFilters {
  levels?: readonly string[] | null | undefined;
  /** In capitals, as in the lines. */
  tags?: readonly string[] | null | undefined;
  /** A date-time. */
  since?: string | null | undefined;
}

export function matchesFilters(
  entry: { level: string; tag: string; timestamp: string },
  filters: LogStreamFilters | null,
): boolean {
  if (!filters) return true;
  const { levels, tags, since } = filters;
  if (levels?.length && !levels.includes(entry.level)) return false;
  if (tags?.length && !tags.includes(entry.tag)) return false;
  // A date that can't be read compares as false and matches nothing.
  return since == null || Date.parse(entry.timestamp) >= Date.parse(since);
}
