/** A ginger cat with a life like ours. */
import { blob, oval, type Point, path, through } from "./curves";
import {
  BLUSH,
  CORAL,
  cheeks,
  EYES,
  heart,
  LILAC,
  MIST,
  MOUTHS,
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

const GINGER = "#f9a95c";
const STRIPE = "#dd7b3a";
const CREAM = "#ffeccf";
const CARDBOARD = "#d9a871";

/**
 * Drawn about 0,0, so that `placed` can put it anywhere in any size. From the cheeks down it has
 * the same curves as CROSS_HEAD, so the muzzle and whiskers fit both: change the lower half of one
 * only together with the other.
 */
const HEAD = path(
  "M-47 -20 L-47 -54 C-47 -62 -40 -63 -35 -58 L-17 -41 C-6 -44 6 -44 17 -41 L35 -58 C40 -63 47 -62 47 -54 L47 -20 C58 -6 60 8 55 19 C48 37 26 45 0 45 C-26 45 -48 37 -55 19 C-60 8 -58 -6 -47 -20 Z",
);
/** With its ears laid back. */
const CROSS_HEAD = path(
  "M-42 -26 L-62 -42 C-68 -47 -64 -53 -56 -52 L-22 -41 C-8 -45 8 -45 22 -41 L56 -52 C64 -53 68 -47 62 -42 L42 -26 C58 -8 60 8 55 19 C48 37 26 45 0 45 C-26 45 -48 37 -55 19 C-60 8 -58 -8 -42 -26 Z",
);

/**
 * What is left out falls back to the defaults in `head`: BOX passes an empty mood and gets "dots"
 * and "cat".
 */
interface Mood {
  eyes?: keyof typeof EYES;
  mouth?: keyof typeof MOUTHS;
  /**
   * Changes the ears alone, not the eyes or the mouth, which is why SORRY can combine it with sad
   * eyes.
   */
  isCross?: boolean;
}

function head(at: Point, { eyes = "dots", mouth = "cat", isCross = false }: Mood, size = 1): Part {
  // The muzzle is a filled patch, so it has to come before the mouth and the nose that lie on it.
  // The insides of the ears are left out when the ears are laid back: their tips are at y -49, but
  // at x -39 the edge of CROSS_HEAD is at about -46.5, so they would stick out.
  return placed(
    at,
    size,
    piece(GINGER, isCross ? CROSS_HEAD : HEAD),
    ...(isCross
      ? []
      : [
          detail(
            { fill: BLUSH },
            path("M-39 -26 L-39 -49 L-24 -36 Z"),
            path("M39 -26 L39 -49 L24 -36 Z"),
          ),
        ]),
    detail(
      { ink: STRIPE, line: 6 },
      path("M0 -37 L0 -24"),
      path("M-12 -35 L-10 -26"),
      path("M12 -35 L10 -26"),
    ),
    detail({ fill: CREAM }, blob("-22,22 -12,10 0,14 12,10 22,22 14,36 0,39 -14,36")),
    cheeks(36, 14),
    placed([0, 0], 1.08, ...EYES[eyes]),
    placed([0, 17], 1, ...MOUTHS[mouth]),
    detail({ fill: "#7a2440" }, path("M-5 10 Q0 8 5 10 Q3 15 0 16 Q-3 15 -5 10 Z")),
    detail(
      { line: 3 },
      path("M50 10 L65 6"),
      path("M50 18 L64 20"),
      path("M-50 10 L-65 6"),
      path("M-50 18 L-64 20"),
    ),
  );
}

const paw = (at: Point) => piece(GINGER, oval(at, 12, 9));
/**
 * In the seated cats this comes before `sitting`, so that the body hides its root. SLEEP puts it
 * last, to lie over the curled body.
 */
const tail = (points: string) => limb(GINGER, through(points), 11);

/** Sitting, seen from the front, for a head at 100,74. */
const sitting: Part[] = [
  piece(
    GINGER,
    path("M68 104 C52 126 48 154 54 174 C58 187 142 187 146 174 C152 154 148 126 132 104 Z"),
  ),
  detail({ fill: CREAM }, oval([100, 142], 22, 26)),
  paw([80, 180]),
  paw([120, 180]),
];

/**
 * Two swings to one side and back, 15 frames each way, which takes 60 frames from rest to rest.
 * `swing` is in degrees, and its sign picks the side: HI passes -10 and CROSS 16. The pivot has to
 * be close to the first point of the tail, 138,172, or the root would come loose from the body.
 */
const lashing = (pivot: Point, swing: number, ...parts: Part[]) =>
  group(
    {
      pivot,
      turn: [
        [0, 0],
        [15, swing],
        [30, 0],
        [45, swing],
        [60, 0],
      ],
    },
    ...parts,
  );

/**
 * The beats are at their largest at frames 6, 18 and 36, and from 44 to 60 there is rest. The
 * pivot belongs near the middle of what beats, or it would wander as it grows. LOVE passes the
 * highlight in along with the heart, so that both swell together.
 */
const beating = (pivot: Point, ...parts: Part[]) =>
  group(
    {
      pivot,
      grow: [
        [0, [1, 1]],
        [6, [1.12, 1.12]],
        [12, [1, 1]],
        [18, [1.12, 1.12]],
        [26, [1, 1]],
        [36, [1.12, 1.12]],
        [44, [1, 1]],
        [60, [1, 1]],
      ],
    },
    ...parts,
  );

/**
 * The wisp starts at x,y, bends 5 to the left, then 5 to the right, and ends 27 higher. In MORNING
 * the starts 0 and 6 end at 44 and 50, within its 60 frames, and keep the two wisps out of step.
 */
const steam = (x: number, start: number, y = 100) =>
  rising(
    start,
    start + 44,
    [0, -16],
    stroke(5, through(`${x},${y} ${x - 5},${y - 9} ${x + 5},${y - 18} ${x},${y - 27}`)),
  );

/**
 * `depth` is how far down the parts start. They are up from frame 12 to 46, down again at 60, and
 * wait there until 66, the length of BOX. The cardboard is drawn after them and hides what is
 * below y 122: the paws sink by 24 to 142 and vanish, while the head sinks by 62 to 138 and leaves
 * its ears in view.
 */
const peeking = (depth: number, ...parts: Part[]) =>
  group(
    {
      shift: [
        [0, [0, depth]],
        [12, [0, 0]],
        [46, [0, 0]],
        [60, [0, depth]],
        [66, [0, depth]],
      ],
    },
    ...parts,
  );

/**
 * BUSY draws this after the head and before the paws, so that it stands in front of the cat and
 * the paws rest on its upper edge.
 */
const laptop: Part[] = [
  piece(
    MIST,
    path("M46 128 C46 122 49 119 55 119 L145 119 C151 119 154 122 154 128 L160 180 L40 180 Z"),
  ),
  detail({ fill: LILAC }, heart([100, 150], 10)),
  piece(WHITE, path("M28 180 L172 180 C172 187 168 190 162 190 L38 190 C32 190 28 187 28 180 Z")),
];

/**
 * Six taps, 9 frames apart, each landing 5 frames after the paw was highest. BUSY passes 0 and 4,
 * so the paws alternate: at frame 12 one is highest just as the other lands. The last landing is
 * at 5 * 9 + 4 + 8 = 57; with `late` above 7 it would fall outside the 60 frames.
 */
const tapping = (x: number, late: number) =>
  group(
    {
      shift: [
        [0, [0, 0]],
        ...[0, 1, 2, 3, 4, 5].flatMap((index): [number, Point][] => [
          [index * 9 + late + 3, [0, -7]],
          [index * 9 + late + 8, [0, 0]],
        ]),
      ],
    },
    paw([x, 121]),
  );

/**
 * Here too the order of the parts is their depth: in LOVE the paws come last and close over the
 * heart, and in COOL the glasses cover the eyes. `lashing` and `beating` need a sticker of 60
 * frames, `peeking` one of 66. The rows in SLEEP are x, y, size and start: the letters set out at
 * 0, 4 and 8 and all end at 66, before the 72 frames are over. Each row has all four numbers, so
 * the defaults of 0 don't come into play.
 */
export const CATS: Record<string, Sticker> = {
  HI: moving(
    60,
    lashing([140, 172], -10, ...tail("138,172 166,172 178,152 170,134")),
    ...sitting,
    group(
      {
        pivot: [142, 124],
        turn: [
          [0, 0],
          [8, 14],
          [16, -8],
          [24, 14],
          [32, -8],
          [42, 0],
          [60, 0],
        ],
      },
      ...limb(GINGER, through("136,124 156,112 166,88"), 14),
    ),
    head([96, 74], { eyes: "glad", mouth: "open" }),
  ),
  LOVE: moving(
    60,
    ...tail("138,172 166,172 178,152 170,134"),
    ...sitting,
    head([100, 68], { eyes: "shut" }),
    beating(
      [100, 144],
      { curves: [heart([100, 146], 33)], fill: CORAL },
      detail({ ink: WHITE, line: 5, opacity: 0.7 }, through("74,136 76,127 83,122")),
    ),
    ...limb(GINGER, through("58,128 56,146 74,156"), 13),
    ...limb(GINGER, through("142,128 144,146 126,156"), 13),
  ),
  PLEASE: still(
    ...tail("138,172 166,172 178,152 170,134"),
    ...sitting,
    head([100, 76], { eyes: "pleading", mouth: "little" }, 1.08),
    ...limb(GINGER, path("M78 148 Q82 138 93 132"), 13),
    ...limb(GINGER, path("M122 148 Q118 138 107 132"), 13),
  ),
  BOX: moving(
    66,
    peeking(62, head([100, 76], {})),
    peeking(24, paw([66, 118]), paw([134, 118])),
    piece(CARDBOARD, path("M30 122 L170 122 L162 190 L38 190 Z")),
    piece(
      "#e6bd8b",
      path("M30 122 L100 122 L88 142 L14 142 Z"),
      path("M170 122 L100 122 L112 142 L186 142 Z"),
    ),
    detail({ fill: CORAL }, heart([100, 168], 9)),
  ),
  SLEEP: moving(
    72,
    group(
      {
        pivot: [100, 180],
        grow: [
          [0, [1, 1]],
          [36, [1.02, 0.95]],
          [72, [1, 1]],
        ],
      },
      piece(
        GINGER,
        path(
          "M24 152 C22 112 62 92 106 92 C156 92 184 118 180 150 C178 176 150 184 100 184 C52 184 26 178 24 152 Z",
        ),
      ),
      detail(
        { ink: STRIPE, line: 7 },
        path("M112 94 L110 110"),
        path("M130 97 L126 112"),
        path("M147 104 L141 118"),
      ),
      head([76, 134], { eyes: "shut", mouth: "cat" }, 0.86),
      ...tail("174,148 172,172 144,178 112,174"),
    ),
    ...[
      [132, 66, 12, 0],
      [148, 44, 15, 4],
      [166, 16, 19, 8],
    ].map(([x = 0, y = 0, size = 0, start = 0]) =>
      rising(
        start,
        66,
        [4, -4],
        stroke(
          5.5,
          path(`M${x} ${y} L${x + size} ${y} L${x} ${y + size} L${x + size} ${y + size}`),
        ),
      ),
    ),
  ),
  MORNING: moving(
    60,
    ...tail("138,172 166,172 178,152 170,134"),
    ...sitting,
    head([100, 66], { eyes: "bored", mouth: "flat" }),
    piece(WHITE, path("M126 142 C146 138 146 166 124 162")),
    piece(SKY, path("M74 128 L126 128 L122 170 C121 176 79 176 78 170 Z")),
    detail({ ink: WHITE, line: 5, opacity: 0.7 }, path("M84 138 L86 158")),
    ...limb(GINGER, through("56,136 60,154 78,156"), 13),
    ...limb(GINGER, through("144,134 146,152 124,156"), 13),
    steam(152, 0, 118),
    steam(168, 6, 118),
  ),
  BUSY: moving(
    60,
    head([100, 74], { eyes: "wide", mouth: "little" }, 1.05),
    ...laptop,
    tapping(66, 0),
    tapping(134, 4),
  ),
  COOL: still(
    ...tail("138,172 166,172 178,152 170,134"),
    ...sitting,
    head([100, 74], { eyes: "dots" }),
    piece(INK, path("M54 62 L146 62 L144 70 C142 86 112 88 106 70 L94 70 C88 88 58 86 56 70 Z")),
    detail({ ink: WHITE, line: 4, opacity: 0.8 }, path("M66 76 L74 67"), path("M118 76 L126 67")),
  ),
  SORRY: still(
    ...tail("138,176 166,182 182,176"),
    ...sitting,
    head([100, 78], { eyes: "sad", mouth: "frown", isCross: true }),
    { curves: [tear([136, 98], 1.1)], fill: SKY, line: 4 },
    stroke(5, path("M82 148 L82 166")),
    placed(
      [82, 140],
      0.95,
      ...[0, 72, 144, 216, 288].map((turn) =>
        group({ turn: [[0, turn]] }, piece(WHITE, oval([0, -11], 8, 9))),
      ),
      piece(SUN, oval([0, 0], 6.5)),
    ),
    ...limb(GINGER, through("118,140 106,156 86,160"), 13),
  ),
  CROSS: moving(
    60,
    lashing([140, 172], 16, ...tail("138,172 164,174 180,156 178,128")),
    ...sitting,
    head([100, 76], { eyes: "cross", mouth: "frown", isCross: true }, 1.05),
    ...limb(GINGER, through("62,136 84,150 118,146"), 13),
    ...limb(GINGER, through("138,136 116,152 82,152"), 13),
  ),
};
