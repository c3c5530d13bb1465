/** The less obliging ways in which the service may say a thing. All are valid, so a screen has to understand them. */
import * as v from 'valibot';

export type Contract = { readonly fields: () => v.ObjectEntries };

/** Makes each value name every field that its contract lets be null, also where there is nothing to say. */
export function inFull(contract: Contract): <T extends object>(value: T) => T {
  const mayBeNull = Object.entries(contract.fields()).filter(([, field]) => v.is(field, null));
  const nulls = Object.fromEntries(mayBeNull.map(([name]) => [name, null]));
  return (value) => ({ ...nulls, ...value });
}

/** The service's parts don't agree on the letter case of an id. */
export const respelled = (tvId: string): string => tvId.replace(/[a-f]/g, (digit) => digit.toUpperCase());
