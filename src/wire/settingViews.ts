/** The declared settings as requests, phones and databases see them. */
import { FINDINGS, type Marks, SETTINGS } from "./settings";

interface Row extends Marks {
  kind: string;
  initial?: unknown;
}
type Rows = Readonly<Record<string, Row>>;
type KindOf<Table extends Rows> = Table[keyof Table]["kind"];

/** Under their other names, without those that are `Left` out. `from` is the declared name. */
type Renamed<Table, As extends "sentAs" | "onPhone", Left> = {
  readonly [From in keyof Table as Table[From] extends Left
    ? never
    : Table[From] extends { readonly [_ in As]: infer Name extends string }
      ? Name
      : From]: Table[From] & { readonly from: From };
};

function renamed(rows: Rows, nameOf: (row: Row, name: string) => string | false) {
  const named = Object.entries(rows).map(([from, row]) => [nameOf(row, from), { ...row, from }]);
  return Object.fromEntries(named.filter(([name]) => name));
}

/** What `PUT users` takes, under its names there. */
export const SENT: Renamed<typeof SETTINGS, "sentAs", { ownRoute: true }> = renamed(
  SETTINGS,
  ({ ownRoute, sentAs }, name) => !ownRoute && (sentAs ?? name),
);

/** What a phone takes over from the server, under its names in the phone's own record. */
export const FOLLOWED: Renamed<
  typeof SETTINGS & typeof FINDINGS,
  "onPhone",
  { ofDevice: true } | { keptApart: true }
> = renamed(
  { ...SETTINGS, ...FINDINGS },
  ({ ofDevice, keptApart, onPhone }, name) => !ofDevice && !keptApart && (onPhone ?? name),
);

export type SettingWith<Mark extends keyof Marks> = {
  [Name in keyof typeof SETTINGS]: (typeof SETTINGS)[Name] extends Record<Mark, true>
    ? Name
    : never;
}[keyof typeof SETTINGS];

/** The names of the settings that have the mark. */
export function settingsWith<Mark extends keyof Marks>(mark: Mark): SettingWith<Mark>[] {
  const rows: Rows = SETTINGS;
  const isMarked = (name: string): name is SettingWith<Mark> => Boolean(rows[name]?.[mark]);
  return Object.keys(rows).filter(isMarked);
}

/** The rows' values, where `Values` says what there is for each kind. */
export type ValuesOf<Table extends Rows, Values extends Record<KindOf<Table>, unknown>> = {
  -readonly [Name in keyof Table]: Values[Table[Name]["kind"]];
};

type InitialOf<Found> = Found extends { initial: infer Initial } ? Initial : undefined;
type Makers<Table extends Rows> = {
  [Kind in KindOf<Table>]: (
    initial: InitialOf<Extract<Table[keyof Table], { kind: Kind }>>,
  ) => unknown;
};

/** For each row what `makers` make of its kind. */
export function eachOf<Table extends Rows, Make extends Makers<Table>>(
  table: Table,
  makers: Make,
): { [Name in keyof Table]: ReturnType<Make[Table[Name]["kind"]]> };
export function eachOf(table: Rows, makers: Record<string, (initial: unknown) => unknown>) {
  const made = Object.entries(table).map(([name, { kind, initial }]) => [
    name,
    makers[kind]?.(initial),
  ]);
  return Object.fromEntries(made);
}
