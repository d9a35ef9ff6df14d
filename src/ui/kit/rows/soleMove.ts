/** Finds the one row of a list that has come, gone or moved. */

export type Key = string | number;

/** Where the one row that moved, came or went stood before, and where it stands now; -1 for nowhere. */
export interface Move {
  from: number;
  to: number;
}

const isSame = (a: readonly Key[], b: readonly Key[]) =>
  a.length === b.length && a.every((key, index) => key === b[index]);

const without = (keys: readonly Key[], index: number) =>
  index < 0 ? keys : keys.toSpliced(index, 1);

/** `undefined` when no row has changed its place, or more than one has. */
export function soleMove(before: readonly Key[], now: readonly Key[]): Move | undefined {
  const length = Math.max(before.length, now.length);
  let first = 0;
  while (first < length && before[first] === now[first]) first++;
  if (first === length) return undefined;

  const [gone, come] = [before[first], now[first]];
  const risen = { from: come === undefined ? -1 : before.indexOf(come), to: first };
  const sunk = { from: first, to: gone === undefined ? -1 : now.indexOf(gone) };
  return [risen, sunk].find(({ from, to }) => isSame(without(before, from), without(now, to)));
}

/** Where one of the other rows stood before the move. */
export function placeBefore(index: number, { from, to }: Move): number {
  const place = to >= 0 && index > to ? index - 1 : index;
  return from >= 0 && place >= from ? place + 1 : place;
}
