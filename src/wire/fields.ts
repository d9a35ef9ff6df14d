import { isEmptyJson, isShallow, listFrom } from "./json";
import { normaliseNumber, padNumber } from "./numbers";

/** How each field of a record is read from whatever form it arrives or is stored in. */
export type FieldReaders = Record<string, (value: unknown) => unknown>;

export type RecordOf<Readers extends FieldReaders> = {
  -readonly [Name in keyof Readers]: ReturnType<Readers[Name]>;
};

/** Every field of `readers`; one that `source` lacks gets its empty value. */
export function readFields<Readers extends FieldReaders>(
  readers: Readers,
  source: { readonly [Name in keyof Readers]?: unknown },
): RecordOf<Readers> {
  // A copy has its shape from the start; grown key by key, a record becomes a slow dictionary.
  const record: Record<string, unknown> = { ...readers };
  for (const name in readers) record[name] = readers[name]?.(source[name]);
  return record as RecordOf<Readers>;
}

/** Only the fields that `source` gives; null counts as given. */
export function readGivenFields<Readers extends FieldReaders>(
  readers: Readers,
  source: { readonly [Name in keyof Readers]?: unknown },
): Partial<RecordOf<Readers>> {
  const record: Record<string, unknown> = {};
  for (const name in readers) {
    if (source[name] !== undefined) record[name] = readers[name]?.(source[name]);
  }
  return record as Partial<RecordOf<Readers>>;
}

// None of the readers below throws. `String` and `Number` would, on a record that brings its own `toString`.

/** The last moment that a `Date` can show. */
const END_OF_TIME = 8.64e15;

/** Empty when missing; a list or map as its JSON text, unless it is nested past all use. */
export function textFrom(value: unknown): string {
  if (value === null || value === undefined) return "";
  if (typeof value !== "object") return String(value);
  return isShallow(value) ? JSON.stringify(value) : "";
}

/** 0 for what is no number, and no text or flag that stands for one. */
export function numberFrom(value: unknown): number {
  const number = typeof value === "object" ? 0 : Number(value);
  return Number.isFinite(number) ? number : 0;
}

/** Whole milliseconds as text, empty when there is no time. A date in words stays as it is. */
export function timeFrom(value: unknown): string {
  if (typeof value === "string" && Number.isNaN(Number(value))) return value;
  const time = Math.trunc(numberFrom(value));
  return time && Math.abs(time) <= END_OF_TIME ? String(time) : "";
}

/** A Quon that travelled as a number gets its leading zeros back. */
export function userNumberFrom(value: unknown): string {
  if (typeof value === "string") return normaliseNumber(value);
  return typeof value === "number" && value > 0 ? padNumber(value) : "";
}

export function userNumbersFrom(value: unknown): string[] {
  return isEmptyJson(value) ? [] : listFrom(value).map(userNumberFrom).filter(Boolean);
}
