import { enumeration, type ValueOf } from "@/wire/enumeration";

export const EAVATARTYPE = enumeration("PORTRAIT", "FACE", "OBJECT");
export type EAVATARTYPE = ValueOf<typeof EAVATARTYPE>;

export interface AvatarEntry {
  avatarId: number;
  avatarName: string;
  avatarType: EAVATARTYPE;
}

const AVATAR_COUNT = 111;

/** The hand-picked head of the grid, as [id, picture]; the rest follows in order. */
// biome-ignore format: one row for each run of a type
const OPENING: readonly (readonly [EAVATARTYPE, readonly (readonly [number, number])[]])[] = [
  ["PORTRAIT", [[1, 10], [2, 16], [3, 26], [4, 25], [5, 22], [6, 24], [7, 29], [8, 27], [9, 19], [10, 21]]],
  ["FACE", [[11, 7], [13, 2], [12, 1], [14, 3], [15, 4], [16, 5], [17, 6], [18, 8]]],
  ["PORTRAIT", [[19, 9], [20, 12], [21, 14], [22, 20]]],
  ["OBJECT", [[23, 11], [24, 13], [25, 15], [26, 17], [27, 18], [28, 23], [29, 28]]],
];

function entry(avatarId: number, picture: number, avatarType: EAVATARTYPE): AvatarEntry {
  return { avatarId, avatarName: `AVATAR-${String(picture).padStart(2, "0")}.png`, avatarType };
}

const opening = OPENING.flatMap(([type, run]) =>
  run.map(([id, picture]) => entry(id, picture, type)),
);

/** In the order of the chooser's grid. The pictures' addresses are in `avatarPictures.ts`. */
export const avatars: readonly AvatarEntry[] = Array.from(
  { length: AVATAR_COUNT },
  (_, index) => opening[index] ?? entry(index + 1, index + 1, "PORTRAIT"),
);
