type Present<T> = { [K in keyof T]?: NonNullable<T[K]> };

/** A copy that holds only the members with a value, in their order: unknown ones are left out, not sent as null. */
export function withoutAbsent<T extends object>(members: T): Present<T> {
  const present: Present<T> = {};
  for (const name in members) {
    const value = members[name];
    if (value != null) present[name] = value;
  }
  return present;
}
