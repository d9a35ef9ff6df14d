/** One set of eyes and mouths for everybody, so that all stickers are plainly of one family. */
import { mirrored, oval, type Point, path, through } from "./curves";
import { detail, group, INK, type Part, placed } from "./sheet";

/**
 * Colours must be written as # with three or six hex digits, because the Lottie side reads them
 * pair by pair: this one becomes 0.949, 0.38, 0.42. A colour name would work in SVG alone.
 */
export const CORAL = "#f2616b";
export const BLUSH = "#ff8f9a";
export const SUN = "#ffc94d";
export const SKY = "#6cb8f4";
export const MINT = "#5fcfa4";
export const LILAC = "#96a2f6";
export const MIST = "#e4e7fd";
export const WHITE = "#ffffff";

/**
 * Gives a line to a `detail`, which has none by itself; the colour is left to the default ink.
 */
const ink = { line: 4.5 };
/**
 * Only the right half is drawn, and its twin is flipped across x = 0: an oval at 20,0 gets another
 * at -20,0. The glints in `dots` are listed one by one instead, at -18 and 22, so that they sit on
 * the same side of both eyes.
 */
const both = (curve: Parameters<typeof mirrored>[0]) => [curve, mirrored(curve, 0)];

/**
 * `size` is the distance from the point down to the tip, not the width. `heart([20, 0], 10)` has
 * its tip at 20,10, its notch at 20,-4.5 and its sides at 9 and 31. The outline ends on its
 * starting point, which `path` then merges into one knot.
 */
export const heart = ([x, y]: Point, size: number) =>
  path(
    `M${x} ${y + size} C${x - size * 0.5} ${y + size * 0.62} ${x - size * 1.15} ${y + size * 0.1} ${x - size * 1.1} ${y - size * 0.38} C${x - size * 1.05} ${y - size * 0.9} ${x - size * 0.35} ${y - size * 1.05} ${x} ${y - size * 0.45} C${x + size * 0.35} ${y - size * 1.05} ${x + size * 1.05} ${y - size * 0.9} ${x + size * 1.1} ${y - size * 0.38} C${x + size * 1.15} ${y + size * 0.1} ${x + size * 0.5} ${y + size * 0.62} ${x} ${y + size} Z`,
  );

/** Drawn around 0,0, which lies between the eyes; the eyes stand 20 to each side. */
export const EYES = {
  dots: [
    detail({ fill: INK }, ...both(oval([20, 0], 5.2, 6.4))),
    detail({ fill: WHITE }, ...[-18, 22].map((x) => oval([x, -2.5], 1.7))),
  ],
  glad: [detail(ink, ...both(through("12,3 20,-5 28,3")))],
  shut: [detail(ink, ...both(through("12,-1 20,5 28,-1")))],
  squeezed: [detail(ink, ...both(path("M27 -7 L14 0 L27 7")))],
  wink: [
    detail({ fill: INK }, oval([-20, 0], 5.2, 6.4)),
    detail({ fill: WHITE }, oval([-18, -2.5], 1.7)),
    detail(ink, through("12,2 20,-4 28,2")),
  ],
  hearts: [detail({ fill: CORAL, line: 3 }, ...both(heart([20, 0], 10)))],
  wide: [
    detail({ fill: WHITE, line: 4 }, ...both(oval([20, 0], 10.5, 12))),
    detail({ fill: INK }, ...both(oval([19, 1], 4.2))),
  ],
  up: [
    detail({ fill: WHITE, line: 4 }, ...both(oval([20, 0], 9.5, 10.5))),
    detail({ fill: INK }, oval([-16, -4], 4.6), oval([24, -4], 4.6)),
  ],
  pleading: [
    detail({ fill: INK }, ...both(oval([21, 0], 12, 13.5))),
    detail(
      { fill: WHITE },
      ...[-24, 18].flatMap((x) => [oval([x, -5], 4.4), oval([x + 7, 4], 2.4)]),
    ),
    detail(
      { fill: SKY, opacity: 0.75 },
      ...[-21, 21].map((x) => path(`M${x - 8} 7 Q${x} 16 ${x + 8} 7 Q${x} 10 ${x - 8} 7 Z`)),
    ),
  ],
  cross: [
    detail({ fill: INK }, ...both(oval([19, 3], 4.8, 5.4))),
    detail(ink, ...both(path("M9 -3 L29 -11"))),
  ],
  sad: [
    detail({ fill: INK }, ...both(oval([20, 1], 5, 6))),
    detail({ line: 3.8 }, ...both(path("M12 -14 Q20 -14 28 -9"))),
  ],
  bored: [
    detail({ fill: WHITE, line: 4 }, ...both(path("M10 -2 L30 -2 Q29 9 20 9 Q11 9 10 -2 Z"))),
    detail({ fill: INK }, ...both(oval([20, 2.6], 3.8))),
  ],
} satisfies Record<string, Part[]>;

/** Drawn around 0,0, the middle of the upper lip. */
export const MOUTHS = {
  smile: [detail(ink, through("-11,0 0,7 11,0"))],
  laugh: [
    detail({ fill: "#7a2440", line: 4.5 }, path("M-17 -2 Q0 3 17 -2 Q17 20 0 20 Q-17 20 -17 -2 Z")),
    detail({ fill: BLUSH }, path("M-10 14.5 Q0 6 10 14.5 Q6 18 0 18 Q-6 18 -10 14.5 Z")),
  ],
  open: [
    detail({ fill: "#7a2440", line: 4.5 }, path("M-11 -1 Q0 2 11 -1 Q11 13 0 13 Q-11 13 -11 -1 Z")),
    detail({ fill: BLUSH }, path("M-6.5 9 Q0 4 6.5 9 Q4 11.2 0 11.2 Q-4 11.2 -6.5 9 Z")),
  ],
  oh: [detail({ fill: "#7a2440", line: 4.5 }, oval([0, 6], 6.5, 8))],
  little: [detail(ink, through("-6,1 0,4.5 6,1"))],
  frown: [detail(ink, through("-10,7 0,1 10,7"))],
  wobble: [detail(ink, through("-13,5 -7,1 0,5 7,1 13,5"))],
  flat: [detail(ink, path("M-9 3 L9 3"))],
  cat: [detail({ line: 4 }, through("-12,1 -6,6 0,0 6,6 12,1"))],
  kiss: [detail({ line: 4 }, path("M-2 -3 Q6 -3 3 2 Q8 5 -2 7"))],
} satisfies Record<string, Part[]>;

/**
 * `apart` is the distance of one cheek from the middle, so the two stand twice as far from each
 * other.
 */
export const cheeks = (apart = 33, low = 12) =>
  detail({ fill: CORAL, opacity: 0.42 }, ...both(oval([apart, low], 7.5, 5)));

/**
 * `at` is the point between the eyes, in the coordinates of whatever holds the face. `drop` and
 * `apart` are measured before scaling: at size 0.48 a drop of 11 puts the mouth 5.28 lower.
 * `apart` moves the cheeks only, while the eyes keep their places.
 */
export function face(
  at: Point,
  eyes: keyof typeof EYES,
  mouth: keyof typeof MOUTHS,
  { size = 1, drop = 12, apart = 34 } = {},
): Part {
  // The parts in `EYES` and `MOUTHS` are shared by all faces that use them, so they must not be
  // changed in place. They are details without a white edge, so a face needs an outlined piece
  // beneath it.
  return placed(at, size, cheeks(apart), ...EYES[eyes], placed([0, drop], 1, ...MOUTHS[mouth]));
}

/**
 * The tip lies 9 sizes above the point and the round end 8 below it, because the curve only goes
 * halfway towards its handle at 11.
 */
export const tear = ([x, y]: Point, size = 1) =>
  path(
    `M${x} ${y - 9 * size} Q${x + 8 * size} ${y + 1 * size} ${x + 5.5 * size} ${y + 5 * size} Q${x} ${y + 11 * size} ${x - 5.5 * size} ${y + 5 * size} Q${x - 8 * size} ${y + 1 * size} ${x} ${y - 9 * size} Z`,
  );

/** Rises and fades, and is back in time for the next round. */
export const rising = (start: number, end: number, by: Point, ...parts: Part[]): Part =>
  group(
    {
      shift: [
        [start, [0, 0]],
        [end, by],
      ],
      fade: [
        [start, 0],
        [start + 5, 1],
        [end - 6, 1],
        [end, 0],
      ],
    },
    ...parts,
  );

/** Three puffs in one outline, 40 wide around the point. */
export const cloud = ([x, y]: Point, size = 1) =>
  path(
    [
      ["M", -13, 11],
      ["C", -24, 11, -25, -3, -14, -4],
      ["C", -14, -15, 2, -17, 6, -8],
      ["C", 15, -12, 23, -3, 18, 3],
      ["C", 22, 10, 15, 12, 11, 11],
      ["Z"],
    ]
      .map(([command, ...numbers]) => {
        // With the command taken off, even places hold x and odd ones y. At size 3.9 around 102,90
        // the start -13,11 becomes 51.3,132.9. Z has no numbers and stays a bare letter, which
        // closes the flat base with a straight line.
        const placed = numbers.map((each, index) => Number(each) * size + (index % 2 ? y : x));
        return `${command}${placed.join(" ")}`;
      })
      .join(""),
  );
