/*
 * Pins down what the schema builders of ./json accept, refuse and return, by running them through
 * valibot's own parse functions. Two tables cover single values and the treatment of absent and
 * null fields. The later tests cover defaults, unknown keys, alternatives, the places and messages
 * of issues, and the reuse of fields. Each test builds its own schemas, so the tests share no
 * state and can run in any order.
 */
import * as v from 'valibot';
import { expect, it, test } from 'vitest';

import { schemaIssuesText } from '../lib/schemaIssues';
import {
  anything,
  base64,
  boolean,
  dateTime,
  either,
  email,
  integer,
  list,
  map,
  matching,
  nullable,
  nullish,
  number,
  object,
  oneOf,
  openObject,
  optional,
  strictObject,
  text,
  withDefault,
} from './json';

// Each row pairs a schema with values it must take and values it must refuse. Lengths count UTF-16
// units: one emoji is 2 units and meets the minimum of 2, while two emojis and a letter make 5 and
// exceed the maximum of 4. The "constructor" key checks that a map treats a name found on every
// plain object as ordinary data.
test.each<{ what: string; schema: v.GenericSchema; accepts: unknown[]; refuses: unknown[] }>([
  { what: 'text', schema: text(), accepts: ['', ' a '], refuses: [5, true, null, ['a']] },
  {
    what: 'text with limits, counted in UTF-16 units',
    schema: text({ min: 2, max: 4 }),
    accepts: ['ab', 'éééé', '😀', '😀😀'],
    refuses: ['a', 'abcde', '😀😀a'],
  },
  {
    what: 'text that matches as a whole, with ASCII digits',
    schema: matching(/^\d{2}-\d{2}$/),
    accepts: ['12-31'],
    refuses: ['1-31', '12-31 ', '12-31\n', '١٢-٣١'],
  },
  {
    what: 'date and time with a zone',
    schema: dateTime(),
    accepts: ['2024-05-01T12:00:00Z', '2024-05-01T09:00:00.123456-03:00'],
    refuses: [
      '2024-05-01T12:00:00',
      '2024-05-01',
      '2024-05-01 12:00:00Z',
      '2024-05-01t12:00:00Z',
      '2024-05-01T12:00:00z',
      '2024-13-01T12:00:00Z',
    ],
  },
  {
    what: 'e-mail address',
    schema: email(),
    accepts: ['ana@loja.com.br', "o'brien@example.com"],
    refuses: ['ana', 'ana@', 'ana@loja'],
  },
  {
    what: 'Base64',
    schema: base64(),
    accepts: ['', 'QUJD', 'QUI=', 'QQ=='],
    refuses: ['QUI', 'Q===', 'QU-_'],
  },
  { what: 'number', schema: number(), accepts: [5, -0.5], refuses: ['5', NaN] },
  {
    what: 'integer beyond 32 bits',
    schema: integer(),
    accepts: [5.0, 1714564800000],
    refuses: [5.5, '5', null],
  },
  { what: 'inclusive range', schema: number({ min: 0, max: 100 }), accepts: [0, 100], refuses: [-1, 100.5] },
  { what: 'exclusive range', schema: number({ above: 0, max: 4 }), accepts: [0.1, 4], refuses: [0, 4.1] },
  { what: 'boolean', schema: boolean(), accepts: [true, false], refuses: [0, 1, 'true'] },
  {
    what: 'enumeration',
    schema: oneOf('portrait', 'landscape'),
    accepts: ['portrait'],
    refuses: ['Portrait', ''],
  },
  { what: 'list', schema: list(text()), accepts: [[], ['a']], refuses: [{}, 'a', [null]] },
  {
    what: 'list with limits',
    schema: list(text(), { min: 1, max: 2 }),
    accepts: [['a']],
    refuses: [[], ['a', 'b', 'c']],
  },
  {
    what: 'map',
    schema: map(nullable(text())),
    accepts: [{}, { constructor: 'a', b: null }],
    refuses: [[], { a: 1 }],
  },
  {
    what: 'object',
    schema: object(() => ({ a: optional(text()) })),
    accepts: [{}],
    refuses: [[], null, 'a'],
  },
  { what: 'alternatives', schema: either(text(), integer()), accepts: ['a', 1], refuses: [1.5, null] },
])('$what', ({ schema, accepts, refuses }) => {
  // Comparing the output with the input also shows that nothing is trimmed or converted: " a "
  // keeps its spaces.
  expect(accepts.map((input) => v.parse(schema, input))).toEqual(accepts);
  // The filter keeps the values that were wrongly accepted, so a failure shows them instead of a
  // bare false.
  expect(refuses.filter((input) => v.is(schema, input))).toEqual([]);
});

// The last two columns are the results for {} and for {a: null}. A default fills in only for an
// absent field: null is refused, or kept if the inner schema is nullable.
test.each([
  ['required', text(), 'refused', 'refused'],
  ['optional', optional(text()), {}, 'refused'],
  ['nullable', nullable(text()), 'refused', { a: null }],
  ['nullish', nullish(text()), {}, { a: null }],
  ['default', withDefault(text(), 'x'), { a: 'x' }, 'refused'],
  ['nullable default', withDefault(nullable(text()), 'x'), { a: 'x' }, { a: null }],
  ['anything', anything(), {}, { a: null }],
])('%s: what becomes of an absent field and of null', (_presence, field, absent, nothing) => {
  const schema = object(() => ({ a: field }));
  const result = (input: unknown) => {
    // safeParse reports failure without throwing, so both outcomes fit into one comparison.
    const { success, output } = v.safeParse(schema, input);
    return success ? output : 'refused';
  };
  expect([result({}), result({ a: null })]).toEqual([absent, nothing]);
});

it('gives every value a default of its own', () => {
  const schema = object(() => ({
    tags: withDefault(list(text()), ['a']),
    notes: withDefault(map(text()), {}),
  }));
  // Changing the first result would also change the default if both were the same array or object;
  // the second parse would then give ["a", "b"].
  const first = v.parse(schema, {});
  first.tags.push('b');
  first.notes['b'] = 'b';
  expect(v.parse(schema, {})).toEqual({ tags: ['a'], notes: {} });
});

// The inner object sheds x under a strict parent as well as under an open one, so the rule of a
// parent does not pass down.
it('sheds, refuses or keeps unknown keys at its own level only', () => {
  const plain = object(() => ({ a: text() }));
  const strict = strictObject(() => ({ inner: plain }));
  const open = openObject(() => ({ inner: plain }));
  const input = { inner: { a: 'a', x: 1 } };
  const more = { ...input, x: 1 };
  // A copy taken before parsing, to prove at the end that shedding keys builds a new value and
  // leaves the input alone.
  const before = structuredClone(more);

  expect(v.parse(strict, input)).toEqual({ inner: { a: 'a' } });
  expect(v.parse(open, more)).toEqual({ inner: { a: 'a' }, x: 1 });
  expect(v.is(strict, more)).toBe(false);
  // Strictness also holds for objects inside a list, where one bad element refuses the whole list.
  expect(v.is(list(strict), [input, more])).toBe(false);
  expect(more).toEqual(before);
});

it('takes the first alternative that accepts the value', () => {
  const schema = either(
    object(() => ({ a: text() })),
    openObject(() => ({ a: text() })),
  );
  // Both alternatives accept this value, but the second would keep b. Its absence shows that the
  // first one won.
  expect(v.parse(schema, { a: 'a', b: 1 })).toEqual({ a: 'a' });
});

it('names everything that is wrong at once, each at its place', () => {
  // The field named either calls the builder of the same name; the key does not shadow the
  // function.
  const schema = strictObject(() => ({
    code: matching(/^[a-z]*$/, { min: 2 }),
    either: either(list(text({ min: 1 })), text()),
    items: list(map(integer()), { max: 1 }),
    missing: text(),
  }));
  const input = { code: '1', either: ['', ''], items: [{ a: 1 }, { b: 'x' }], one: 1, constructor: 2 };

  const issues = v.safeParse(schema, input).issues ?? [];
  // An issue about the object itself has no path, so it gets a name that can be sorted with the
  // others.
  const places = issues.map((issue) => v.getDotPath(issue) ?? 'the object');
  const messages = issues.map((issue) => issue.message);

  // code appears twice because "1" breaks both the pattern and the minimum of 2. The alternatives
  // give one issue at either, without places inside it. items is one entry too long, and its
  // second entry holds a text where an integer belongs. Sorting makes the order of the issues
  // irrelevant.
  expect(places.sort()).toEqual(['code', 'code', 'either', 'items', 'items.1.b', 'missing', 'the object']);
  expect(messages).toContain('Invalid format');
  // Unknown keys share a single issue, and "constructor" is reported like any other key.
  expect(messages).toContain('Unknown keys: one, constructor');
});

it('can be logged without the texts that came in', () => {
  // The quotes, line break and "Received" inside the text imitate parts of a message, so removing
  // the value by searching for such marks could leave a piece behind.
  const secret = 'the "token"\n: Received';
  const schemas = [integer(), dateTime(), email(), base64(), oneOf('a'), either(integer(), boolean())];

  const texts = schemas.map((schema) => schemaIssuesText(v.safeParse(schema, secret).issues ?? []));

  // Keeps each message that lacks "Invalid" or contains "token"; an empty result means that all of
  // them name the problem without repeating the input.
  expect(texts.filter((message) => !message.includes('Invalid') || message.includes('token'))).toEqual([]);
});

it('lends its fields to a schema that says more', () => {
  const base = strictObject(() => ({ a: text(), b: optional(text()) }));
  // Only the fields are taken over, not the strictness of base: the unknown key d below is shed
  // instead of refused.
  const more = object(() => ({ ...base.fields(), c: integer() }));
  // The type annotation makes the compiler check that the spread keeps the types of the fields.
  const value: v.InferOutput<typeof more> = v.parse(more, { a: 'a', c: 1, d: 1 });
  expect(value).toEqual({ a: 'a', c: 1 });
  // The borrowed field a is still required.
  expect(v.is(more, { c: 1 })).toBe(false);
});
