import { isOn, isRecord, listFrom, recordFrom, unwrapJson } from "@/wire/json";

/** How a value becomes stored text and back. What is absent or unreadable reads as the default. */
export interface Shape<Value, Written = Value> {
  read(stored: string): Value;
  write(value: Written): string;
}

export function text(fallback = ""): Shape<string> {
  return { read: (stored) => stored || fallback, write: String };
}

/** A switch, stored as "true" or "false". */
export function flag(fallback = false): Shape<boolean> {
  return { read: (stored) => (fallback ? stored !== "false" : isOn(stored)), write: String };
}

/** That something has happened. Any stored text says so. */
export function mark(stored = "true"): Shape<boolean, true> {
  return { read: Boolean, write: () => stored };
}

function numeric(parse: (stored: string) => number) {
  return (fallback = 0): Shape<number> => ({
    read: (stored) => (Number.isNaN(parse(stored)) ? fallback : parse(stored)),
    write: String,
  });
}

export const integer = numeric((stored) => Number.parseInt(stored, 10));
export const decimal = numeric((stored) => (stored.trim() ? Number(stored) : Number.NaN));

type Fields = Record<string, unknown>;

/** Empty by default. Its reader checks the fields that it takes. */
export const record: Shape<Fields, object> = { read: recordFrom, write: JSON.stringify };

/** Says when it was last changed: now, unless the value says that itself. */
export const datedRecord = (now: () => number): Shape<Fields, object> => ({
  read: recordFrom,
  write: (value) => JSON.stringify({ changedAt: now(), ...value }),
});

export const recordOrNull: Shape<Fields | null, object> = {
  read(stored) {
    // Most rows of a list have none, and a failed parse is slow.
    const value = stored && unwrapJson(stored);
    return isRecord(value) ? value : null;
  },
  write: JSON.stringify,
};

export const list: Shape<unknown[], readonly unknown[]> = { read: listFrom, write: JSON.stringify };
