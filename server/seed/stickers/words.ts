/** Short words in our speech bubble, where every O has a face. */
import { oval, type Point, path } from "./curves";
import {
  BLUSH,
  CORAL,
  type EYES,
  face,
  heart,
  LILAC,
  MINT,
  type MOUTHS,
  SKY,
  SUN,
  WHITE,
} from "./faces";
import { detail, group, moving, type Part, piece, placed, type Sticker, still } from "./sheet";

/** Each is 24 high, and as wide as the number says. */
const LETTERS: Record<string, [width: number, ...strokes: string[]]> = {
  A: [20, "M0 24 L10 0 L20 24", "M4 16 L16 16"],
  C: [18, "M18 4 C12 -3 0 0 0 12 C0 24 12 27 18 20"],
  D: [18, "M0 0 L0 24 C24 25 24 -1 0 0"],
  E: [15, "M15 0 L0 0 L0 24 L15 24", "M0 12 L12 12"],
  G: [20, "M19 4 C12 -3 0 0 0 12 C0 24 13 27 20 20 L20 13 L13 13"],
  H: [18, "M0 0 L0 24", "M18 0 L18 24", "M0 12 L18 12"],
  I: [0, "M0 0 L0 24"],
  K: [17, "M0 0 L0 24", "M16 0 L0 13 L17 24"],
  L: [14, "M0 0 L0 24 L14 24"],
  M: [22, "M0 24 L2 0 L11 15 L20 0 L22 24"],
  N: [18, "M0 24 L0 0 L18 24 L18 0"],
  R: [16, "M0 24 L0 0 C21 -1 21 14 0 13", "M7 13 L16 24"],
  S: [16, "M15 3 C9 -3 0 0 1 6 C2 13 16 10 16 18 C16 25 5 27 0 20"],
  T: [18, "M0 0 L18 0", "M9 0 L9 24"],
  U: [18, "M0 0 L0 14 C0 28 18 28 18 14 L18 0"],
  W: [26, "M0 0 L6 24 L13 8 L20 24 L26 0"],
  Y: [18, "M0 0 L9 12 L18 0", "M9 12 L9 24"],
};
/**
 * Twice the 13 at which `littleO` has its centre. The oval is 15.5 wide to each side, so it
 * reaches 2.5 into the gaps.
 */
const O_WIDTH = 26;
const SPACE_WIDTH = 6;
const GAP = 11;
/** The width that a bubble has for a word. */
const WORD_WIDTH = 152;

type Mood = [eyes: keyof typeof EYES, mouth: keyof typeof MOUTHS];

const widthOf = (letter: string) =>
  letter === " " ? SPACE_WIDTH : (LETTERS[letter]?.[0] ?? O_WIDTH);

/**
 * Dividing by `size` undoes the scaling in `line`, so the ring is 5.5 wide in every word.
 */
const littleO = (size: number, [eyes, mouth]: Mood): Part[] => [
  { curves: [oval([13, 12], 15.5, 16)], fill: WHITE, line: 5.5 / size },
  face([13, 9], eyes, mouth, { size: 0.48, drop: 11, apart: 24 }),
];

/** One line around the height `y`, as large as it fits but no larger than `most`. */
function line(word: string, y: number, most: number, mood: Mood): Part[] {
  const letters = [...word];
  // Starts at minus one gap because each letter adds one, though gaps lie only between letters.
  // HELLO is 87 + 4 * 11 = 131 wide.
  const width = letters.reduce((sum, letter) => sum + widthOf(letter) + GAP, -GAP);
  // The extra gap leaves room for the thick strokes at both ends. HELLO gets 152 / 142 = 1.07
  // instead of 2, while OK would get 2.34 and is held at 2.3.
  const size = Math.min(most, WORD_WIDTH / (width + GAP));
  let left = -width / 2;
  return letters.map((letter, index) => {
    // `left` is in unscaled units from the middle of the line. Letters are 24 high, so 12 sizes up
    // centres them on `y`, and they stand 1.5 higher and lower by turns.
    const at: Point = [100 + left * size, y - 12 * size + (index % 2 ? 1.5 : -1.5)];
    // Must come before the return for O, or the next letter would land on top of it.
    left += widthOf(letter) + GAP;
    if (letter === "O") return placed(at, size, ...littleO(size, mood));
    const [, ...strokes] = LETTERS[letter] ?? [0];
    const curves = strokes.map((each) => path(each));
    // 9 / size comes out as 9 after scaling, so the ink shows 4.5 on each side of the white stroke
    // at any size.
    const outline = { line: 7 + 9 / size };
    return placed(at, size, detail(outline, ...curves), detail({ line: 7, ink: WHITE }, ...curves));
  });
}

/**
 * The body spans y 30 to 144, so a single line of text sits at its middle, 87; two lines use 65
 * and 110.
 */
const BUBBLE = path(
  "M58 30 L142 30 C174 30 192 50 192 86 C192 124 174 144 142 144 L92 144 C82 158 66 168 44 170 C54 160 58 152 56 144 C26 143 8 124 8 86 C8 50 26 30 58 30 Z",
);

const ground = (colour: string): Part[] => [
  piece(colour, BUBBLE),
  detail({ ink: WHITE, line: 6, opacity: 0.55 }, path("M24 72 Q27 54 42 47")),
];

const popping = (...parts: Part[]) =>
  group(
    {
      pivot: [100, 88],
      grow: [
        [0, [1, 1]],
        [6, [1.14, 1.14]],
        [14, [0.97, 0.97]],
        [22, [1, 1]],
        [48, [1, 1]],
      ],
    },
    ...parts,
  );

/**
 * The last beat is the length of the stickers that use it. The number of beats matters too: seven
 * bring both movements below back to where they began.
 */
const BEATS = [0, 8, 16, 24, 32, 40, 48];

const shaken = (...parts: Part[]) => {
  // Gives 0, 6, -6, 0, 6, -6, 0.
  const turn = BEATS.map((at, index): [number, number] => [at, [0, 6, -6][index % 3] ?? 0]);
  return group({ pivot: [100, 88], turn }, ...parts);
};

/**
 * Odd beats lift the parts by 6, since a negative y is up.
 */
const hopping = (...parts: Part[]) =>
  group(
    { shift: BEATS.map((at, index): [number, Point] => [at, [0, index % 2 ? -6 : 0]]) },
    ...parts,
  );

const GLAD: Mood = ["glad", "open"];

/**
 * In THANK_YOU the second line moves 14 to the left, so that it ends at 138.5 and leaves room for
 * the heart, which begins at 142.6.
 */
export const WORDS: Record<string, Sticker> = {
  HELLO: moving(48, ...ground(LILAC), popping(...line("HELLO", 87, 2, GLAD))),
  OK: still(...ground(MINT), ...line("OK", 87, 2.3, ["wink", "smile"])),
  NO: still(...ground(CORAL), ...line("NO", 87, 2.3, ["cross", "frown"])),
  WOW: moving(48, ...ground(SUN), popping(...line("WOW", 87, 2.3, ["wide", "oh"]))),
  LOL: moving(48, ...ground(SKY), shaken(...line("LOL", 87, 2, ["squeezed", "laugh"]))),
  THANK_YOU: still(
    ...ground(LILAC),
    ...line("THANK", 65, 1.25, GLAD),
    group({ shift: [[0, [-14, 0]]] }, ...line("YOU", 110, 1.25, ["glad", "smile"])),
    { curves: [heart([158, 110], 14)], fill: CORAL, line: 4 },
  ),
  SORRY: still(...ground(SKY), ...line("SORRY", 87, 2, ["pleading", "wobble"])),
  MISS_YOU: still(
    ...ground(BLUSH),
    ...line("MISS", 65, 1.3, GLAD),
    ...line("YOU", 110, 1.3, ["pleading", "little"]),
  ),
  ON_MY_WAY: moving(
    48,
    hopping(...ground(MINT), ...line("ON MY", 65, 1.3, GLAD), ...line("WAY", 110, 1.3, GLAD)),
  ),
  GOOD_LUCK: still(
    ...ground(SUN),
    ...line("GOOD", 65, 1.3, ["glad", "smile"]),
    ...line("LUCK", 110, 1.3, GLAD),
  ),
};
