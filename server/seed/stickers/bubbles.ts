/** The speech bubble of our mark, with a face, two arms and much to say. */
import { blob, type Curve, mirrored, oval, type Point, path, through } from "./curves";
import {
  CORAL,
  cheeks,
  cloud,
  EYES,
  face,
  heart,
  LILAC,
  MINT,
  MIST,
  rising,
  SKY,
  SUN,
  tear,
  WHITE,
} from "./faces";
import {
  detail,
  group,
  INK,
  limb,
  moving,
  type Part,
  piece,
  placed,
  type Sticker,
  still,
  stroke,
} from "./sheet";

const BODY = path(
  "M101 50 C146 50 168 74 168 107 C168 141 143 163 101 163 C94 163 87 162.5 81 161 C71 171 57 177 42 177 C50 169 54 160 53 149 C40 139 34 125 34 107 C34 74 57 50 101 50 Z",
);
const SHADE = path(
  "M163 98 C167 138 137 157 96 155 C88 154.5 80 153 74 150.5 C84 160 92 162 101 162 C143 162 167 141 167 107 Z",
);
const GLEAM = through("56,78 65,69 77,64");

/**
 * Only the outline and its shade go through `turned`. The gleam stays at the upper left, so that
 * in HUG light falls on both bubbles from the same side. The outline goes from x 34 to 168;
 * mirrored at 101 it goes from 202 - 168 = 34 to 202 - 34 = 168, so it keeps its place and only
 * the tail changes sides.
 */
const bodyOf = (colour: string, turned = (curve: Curve) => curve): Part[] => [
  piece(colour, turned(BODY)),
  detail({ fill: INK, opacity: 0.1 }, turned(SHADE)),
  detail({ ink: WHITE, line: 6, opacity: 0.6 }, GLEAM),
];
const body = bodyOf(LILAC);
/**
 * The first point should lie inside the body. Where an arm comes before `body`, as in HELLO, the
 * body hides that end; where it comes after, the arm lies across the front.
 */
const arm = (line: string) => limb(LILAC, through(line));

/** Squashed and stretched on its foot, four times. */
function bouncing(frames: number, ...parts: Part[]): Part {
  // Nine keys make eight equal steps, the odd ones wide and low, the even ones at rest. Both ends
  // are at rest, so a repeat begins without a jump. With 48 frames the keys are 6 apart, and the
  // bubble is lowest at 6, 18, 30 and 42.
  const grow = Array.from({ length: 9 }, (_, index): [number, Point] => [
    (index * frames) / 8,
    index % 2 ? [1.04, 0.93] : [1, 1],
  ]);
  return group({ pivot: [100, 174], grow }, ...parts);
}

const letterZ = ([x, y]: Point, size: number) =>
  path(`M${x} ${y} L${x + size} ${y} L${x} ${y + size} L${x + size} ${y + size}`);

const CONFETTI: [x: number, y: number, colour: string][] = [
  [22, 66, SUN],
  [182, 70, MINT],
  [44, 34, CORAL],
  [162, 34, SKY],
  [16, 110, MINT],
  [188, 122, SUN],
];
/**
 * The place in the list sets the movement, so that the pieces don't move as one: the lowest point
 * comes at frame 30 for the first and at 40 for the sixth, and they drift left and right by turns.
 * Each turns about its own centre. Frame 60 repeats frame 0, so this belongs in a sticker of 60
 * frames.
 */
const confetti = CONFETTI.map(([x, y, colour], index) =>
  group(
    {
      pivot: [x, y],
      shift: [
        [0, [0, -10]],
        [30 + index * 2, [index % 2 ? 5 : -5, 10]],
        [60, [0, -10]],
      ],
      turn: [
        [0, 20],
        [30, 110],
        [60, 20],
      ],
    },
    {
      curves: [
        path(`M${x - 6} ${y - 3} L${x + 6} ${y - 3} L${x + 6} ${y + 3} L${x - 6} ${y + 3} Z`),
      ],
      fill: colour,
      ink: colour,
      line: 2,
    },
  ),
);

const thumb = blob(
  "0,-28 8,-26 9,-13 7,-6 20,-7 26,-1 24,5 26,11 22,17 17,24 -4,24 -12,20 -12,-2 -5,-10",
  0.9,
);

/**
 * The first and the last key are at 0, as both are multiples of `count`; those between go 2.5
 * right and left by turns. With 8 the last key is at frame 32, so in CROSS, which has 40, the
 * bubble stands still for the last 8.
 */
const shaking = (count: number) =>
  Array.from({ length: count + 1 }, (_, index): [number, Point] => [
    index * 4,
    [index % count === 0 ? 0 : index % 2 ? 2.5 : -2.5, 0],
  ]);

/**
 * Two drops follow each other within 60 frames. The tear goes back up between frames 30 and 31,
 * just when it has faded to 0, so nobody sees it rise. Whoever moves a key of `shift` must move
 * the one in `fade` with it. `drift` points away from the face: negative on the left, positive on
 * the right.
 */
const falling = (x: number, drift: number) =>
  group(
    {
      shift: [
        [0, [0, 0]],
        [30, [drift, 44]],
        [31, [0, 0]],
        [60, [drift, 44]],
      ],
      fade: [
        [0, 0.2],
        [6, 1],
        [24, 1],
        [30, 0],
        [31, 0.2],
        [37, 1],
        [54, 1],
        [60, 0],
      ],
    },
    { curves: [tear([x, 122], 1.15)], fill: SKY, line: 4 },
  );

/**
 * The petals are one petal at five angles, 72 degrees apart, and a single key holds each at its
 * angle. Everything is drawn about 0,0, so that `placed` can move and scale the whole flower. The
 * centre comes last, to cover the inner ends of the petals.
 */
const flower = (colour: string) => [
  ...[0, 72, 144, 216, 288].map((turn) =>
    group({ turn: [[0, turn]] }, piece(colour, oval([0, -11], 8, 9))),
  ),
  piece(SUN, oval([0, 0], 6.5)),
];

/**
 * The order of the parts is their depth. THANKS draws the stem, the bubble, the flower and then
 * the arm, so that the hand closes over the stem. The number given to `moving` is the length in
 * frames, and the keys inside have to fit it: `confetti` and `falling` are made for 60. In HELLO
 * the wave is over at 42 and the arm rests until 60, which leaves a pause before it waves again.
 */
export const BUBBLES: Record<string, Sticker> = {
  HELLO: moving(
    60,
    ...arm("50,120 32,132 20,126"),
    group(
      {
        pivot: [160, 116],
        turn: [
          [0, 0],
          [8, 12],
          [16, -10],
          [24, 12],
          [32, -10],
          [42, 0],
          [60, 0],
        ],
      },
      ...arm("154,118 176,102 178,72"),
    ),
    ...body,
    face([101, 98], "dots", "laugh", { size: 1.1 }),
  ),
  LAUGH: moving(
    48,
    bouncing(48, ...body, face([101, 96], "squeezed", "laugh", { size: 1.2 })),
    rising(0, 30, [-14, 16], { curves: [tear([28, 90], 1.2)], fill: SKY, line: 4 }),
    rising(0, 30, [14, 16], { curves: [tear([174, 90], 1.2)], fill: SKY, line: 4 }),
  ),
  LOVE: moving(
    60,
    ...body,
    face([101, 102], "hearts", "smile", { size: 1.15, drop: 15 }),
    rising(0, 50, [-8, -34], { curves: [heart([38, 66], 14)], fill: CORAL, line: 4 }),
    rising(4, 58, [6, -30], { curves: [heart([166, 60], 17)], fill: CORAL, line: 4 }),
    rising(2, 40, [3, -24], { curves: [heart([106, 40], 11)], fill: CORAL, line: 4 }),
  ),
  YES: still(
    ...arm("46,132 28,142 24,156"),
    ...body,
    face([94, 98], "wink", "laugh", { size: 1.1 }),
    placed(
      [160, 128],
      1.3,
      piece(LILAC, thumb),
      detail({ line: 3.5 }, path("M13 2 L24 2"), path("M13 10.5 L24 10.500")),
    ),
  ),
  HUG: still(
    placed(
      [57, 22],
      0.78,
      ...bodyOf(MIST, (curve) => mirrored(curve, 101)),
      face([134, 98], "shut", "smile", { size: 0.85 }),
    ),
    placed([-14, 22], 0.86, ...body, face([98, 98], "glad", "smile", { size: 1.1 })),
    ...arm("104,144 130,154 152,140"),
    { curves: [heart([112, 32], 17)], fill: CORAL },
  ),
  THANKS: still(
    stroke(7, path("M172 146 Q176 122 172 98")),
    placed([-12, 0], 1, ...body, face([98, 98], "glad", "smile", { size: 1.15 })),
    placed([172, 84], 1.3, ...flower(CORAL)),
    ...arm("136,146 156,154 172,142"),
  ),
  CRY: moving(
    60,
    ...body,
    face([101, 94], "pleading", "wobble", { drop: 24, size: 1.05 }),
    falling(66, -5),
    falling(137, 5),
  ),
  SLEEP: moving(
    72,
    group(
      {
        pivot: [100, 174],
        grow: [
          [0, [1, 1]],
          [36, [1.03, 0.96]],
          [72, [1, 1]],
        ],
      },
      ...body,
      face([96, 106], "shut", "oh", { drop: 10, size: 1.1 }),
    ),
    ...[
      { at: [140, 56] as Point, size: 11, start: 0 },
      { at: [155, 36] as Point, size: 14, start: 4 },
      { at: [170, 11] as Point, size: 18, start: 8 },
    ].map(({ at, size, start }) =>
      rising(start, 66, [4, -4], { curves: [letterZ(at, size)], line: 5.5 }),
    ),
  ),
  THINK: still(
    ...body,
    face([100, 90], "up", "flat", { drop: 17, size: 1.1 }),
    ...arm("156,154 138,166 116,156 106,140"),
    piece(WHITE, oval([148, 46], 5)),
    piece(WHITE, oval([162, 31], 8)),
    piece(WHITE, oval([180, 18], 11)),
  ),
  SECRET: still(
    ...body,
    placed([101, 90], 1.15, cheeks(), ...EYES.wink),
    detail({ line: 5 }, through("78,107 88,115 101,118 114,115 124,107")),
    ...arm("154,150 138,164 112,156"),
    ...limb(LILAC, path("M101 152 L101 110"), 9),
    piece(LILAC, oval([107, 154], 15, 11)),
    detail({ line: 3.5 }, path("M103 151 L113 151"), path("M104 158 L114 158")),
  ),
  PARTY: moving(
    60,
    ...confetti,
    bouncing(
      60,
      ...body,
      face([101, 106], "glad", "laugh", { size: 1.1 }),
      group(
        { pivot: [104, 56], turn: [[0, 10]] },
        piece(SUN, path("M78 58 L103 16 L128 58 Q103 67 78 58 Z")),
        detail({ ink: CORAL, line: 6 }, path("M90 43 L118 49")),
        piece(CORAL, oval([103, 16], 7)),
      ),
    ),
  ),
  CROSS: moving(
    40,
    rising(0, 38, [-8, -14], piece(WHITE, cloud([36, 56], 0.9))),
    rising(0, 38, [8, -14], piece(WHITE, cloud([168, 56], 0.9))),
    group(
      { shift: shaking(8) },
      ...bodyOf(CORAL),
      face([101, 102], "cross", "frown", { size: 1.25 }),
    ),
  ),
};
