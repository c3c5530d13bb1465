import * as v from 'valibot';

// What the bodies of the service are made of. Every limit is inclusive, except `above`.

interface Size {
  min?: number;
  max?: number;
}

interface Range extends Size {
  above?: number;
}

export function text(length?: Size): v.GenericSchema<string> {
  if (!length) return ANY_TEXT;
  const { min = 0, max = Infinity } = length;
  return v.pipe(ANY_TEXT, v.minLength(min), v.maxLength(max));
}

export function matching(pattern: RegExp, length?: Size): v.GenericSchema<string> {
  return v.pipe(text(length), v.regex(pattern, 'Invalid format'));
}

/** The zone is required: a screen and the server need not share one. */
export function dateTime(): v.GenericSchema<string> {
  return DATE_TIME;
}

export function email(): v.GenericSchema<string> {
  return EMAIL;
}

export function base64(): v.GenericSchema<string> {
  return BASE64;
}

export function number(range?: Range): v.GenericSchema<number> {
  return range ? within(range, ANY_NUMBER) : ANY_NUMBER;
}

export function integer(range?: Range): v.GenericSchema<number> {
  return range ? within(range, ANY_INTEGER) : ANY_INTEGER;
}

export function boolean(): v.GenericSchema<boolean> {
  return BOOLEAN;
}

export function oneOf<const Value extends string>(...values: Value[]): v.GenericSchema<Value> {
  return v.picklist(values);
}

/** Whatever it is, it may also be absent. */
export function anything(): v.ExactOptionalSchema<v.UnknownSchema, undefined> {
  return ANYTHING;
}

/** The first alternative that accepts the value decides. */
export function either<Alternatives extends v.GenericSchema[]>(
  ...alternatives: Alternatives
): v.GenericSchema<v.InferInput<Alternatives[number]>, v.InferOutput<Alternatives[number]>> {
  return v.lazy((input) => alternatives.find((alternative) => v.is(alternative, input)) ?? NO_ALTERNATIVE);
}

export function list<Item extends v.GenericSchema>(
  item: Item,
  size?: Size,
): v.GenericSchema<v.InferInput<Item>[], v.InferOutput<Item>[]> {
  const items = v.array(item);
  if (!size) return items;
  const { min = 0, max = Infinity } = size;
  // Checked whether or not the items are valid, so that one answer names everything that is wrong.
  const checkSize = v.rawCheck<v.InferOutput<typeof items>>(({ dataset, addIssue }) => {
    if (!Array.isArray(dataset.value)) return;
    const { length } = dataset.value;
    if (length < min || length > max) addIssue({ message: `Invalid size: Received ${length} items` });
  });
  return v.pipe(items, checkSize);
}

/** An object with free keys. */
export function map<Value extends v.GenericSchema>(
  value: Value,
): v.GenericSchema<Record<string, v.InferInput<Value>>, Record<string, v.InferOutput<Value>>> {
  return v.lazy((input) => {
    if (!isJsonObject(input)) return NO_OBJECT;
    // Assigning this one would give the new object another prototype.
    const keys = Object.keys(input).filter((key) => key !== '__proto__');
    return v.object(Object.fromEntries(keys.map((key) => [key, value])));
  });
}

type Input<Fields extends v.ObjectEntries> = v.InferInput<v.ObjectSchema<Fields, undefined>>;
type Output<Fields extends v.ObjectEntries> = v.InferOutput<v.ObjectSchema<Fields, undefined>>;

/** Lends its fields to schemas that say the same and more. */
type ObjectOf<Fields extends v.ObjectEntries, More = unknown> = v.GenericSchema<
  Input<Fields> & More,
  Output<Fields> & More
> & { readonly fields: () => Fields };

/**
 * An object that sheds the keys it does not know. Its fields are only built when the first value is checked: of the
 * hundreds of schemas a program needs a handful, and they may name one another in any order.
 */
export function object<Fields extends v.ObjectEntries>(fields: () => Fields): ObjectOf<Fields> {
  return objectWith(fields, (known) => known);
}

/** An object that refuses keys that it does not know. */
export function strictObject<Fields extends v.ObjectEntries>(fields: () => Fields): ObjectOf<Fields> {
  return objectWith(fields, (known, input) => {
    const others = Object.keys(otherKeys(input, known.entries));
    if (others.length === 0) return known;
    const refuse = v.rawCheck<Output<Fields>>(({ addIssue }) =>
      addIssue({ message: `Unknown keys: ${others.join(', ')}` }),
    );
    return v.pipe(known, refuse);
  });
}

/** An object that keeps the keys it does not know, whatever they hold. */
export function openObject<Fields extends v.ObjectEntries>(
  fields: () => Fields,
): ObjectOf<Fields, JsonObject> {
  return objectWith(fields, (known, input) => {
    const keep = v.transform((value: Output<Fields>) => ({ ...otherKeys(input, known.entries), ...value }));
    return v.pipe(known, keep);
  });
}

/** May be absent, but not null. */
export function optional<Schema extends v.GenericSchema>(schema: Schema) {
  return v.exactOptional(schema);
}

/** May be null, but not absent. */
export function nullable<Schema extends v.GenericSchema>(schema: Schema) {
  return v.nullable(schema);
}

/** May be null or absent. */
export function nullish<Schema extends v.GenericSchema>(schema: Schema) {
  return v.exactOptional(v.nullable(schema));
}

/** Takes the place of an absent value, never of null. Validating it makes a fresh copy at each use. */
export function withDefault<Schema extends v.GenericSchema>(
  schema: Schema,
  value: v.InferInput<Schema>,
): v.ExactOptionalSchema<Schema, v.InferInput<Schema>> {
  return v.exactOptional(schema, value);
}

function objectWith<Fields extends v.ObjectEntries, Schema extends v.GenericSchema>(
  fields: () => Fields,
  choose: (known: v.ObjectSchema<Fields, undefined>, input: JsonObject) => Schema,
): v.LazySchema<Schema | typeof NO_OBJECT> & { readonly fields: () => Fields } {
  let known: v.ObjectSchema<Fields, undefined> | undefined;
  const schema = v.lazy((input) => {
    if (!isJsonObject(input)) return NO_OBJECT;
    known ??= v.object(fields());
    return choose(known, input);
  });
  return Object.assign(schema, { fields });
}

type JsonObject = Record<string, unknown>;

/** Valibot takes a list for an object, too. */
function isJsonObject(input: unknown): input is JsonObject {
  return typeof input === 'object' && input !== null && !Array.isArray(input);
}

function otherKeys(input: JsonObject, entries: v.ObjectEntries): JsonObject {
  return Object.fromEntries(Object.entries(input).filter(([key]) => !Object.hasOwn(entries, key)));
}

function within(
  { min = -Infinity, max = Infinity, above = -Infinity }: Range,
  schema: v.GenericSchema<number>,
) {
  return v.pipe(schema, v.minValue(min), v.maxValue(max), v.gtValue(above));
}

const ANY_TEXT = v.string();
const ANY_NUMBER = v.number();
const ANY_INTEGER = v.custom<number>(
  Number.isInteger,
  ({ received }) => `Invalid type: Expected integer but received ${received}`,
);
const BOOLEAN = v.boolean();
const ANYTHING = v.exactOptional(v.unknown());
const EMAIL = v.pipe(ANY_TEXT, v.rfcEmail(), v.regex(/@.+\./));
const BASE64 = v.pipe(ANY_TEXT, v.base64());
const DATE_TIME = v.pipe(
  ANY_TEXT,
  v.regex(
    /^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])T([01]\d|2[0-3]):[0-5]\d:[0-5]\d(\.\d+)?(Z|[+-]([01]\d|2[0-3]):[0-5]\d)$/,
    ({ received }) => `Invalid date and time: Received ${received}`,
  ),
);
const NO_OBJECT = v.custom<never>(
  () => false,
  ({ received }) => `Invalid type: Expected object but received ${received}`,
);
const NO_ALTERNATIVE = v.custom<never>(
  () => false,
  ({ received }) => `Invalid type: Expected one of several but received ${received}`,
);
