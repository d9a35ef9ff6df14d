/** Things of every day, each with a face: what one says without many words. */
import { blob, oval, type Point, path, through } from "./curves";
import {
  BLUSH,
  CORAL,
  cloud,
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
  limb,
  moving,
  type Part,
  piece,
  placed,
  type Sticker,
  still,
  stroke,
} from "./sheet";

const CREAM = "#fff3dc";
const CRUST = "#e9a559";

/**
 * Ten points alternate between tips and dents, and one soft line runs through them. With
 * `star([138, 60], 17)` the first tip falls on 138.0,43.0 and the first dent on 143.0,53.1.
 */
const star = ([x, y]: Point, size: number) => {
  const points = Array.from({ length: 10 }, (_, index) => {
    // Even indexes are the tips, odd ones the dents. The number of points must stay even, or two
    // tips would stand side by side where the line closes.
    const radius = index % 2 ? size * 0.5 : size;
    // A step is 36 degrees. Taking off a quarter turn puts the first tip straight up, since y
    // grows downwards.
    const angle = (index * Math.PI) / 5 - Math.PI / 2;
    return `${(x + radius * Math.cos(angle)).toFixed(1)},${(y + radius * Math.sin(angle)).toFixed(1)}`;
  });
  // A low pull keeps the points sharp: the neighbours of that first tip lie 10 apart, so its
  // handles are about 10 * 0.35 / 6 = 0.6 long. A pull of 1 would make them 1.7 and the tips
  // rounder.
  return blob(points.join(" "), 0.35);
};

/**
 * Turns the parts from one side to the other and back. The first and last angles are equal, so
 * nothing jumps when a sticker of 60 frames starts again; another length would need other keys.
 */
const swaying = (pivot: Point, angle: number, ...parts: Part[]) =>
  group(
    {
      pivot,
      turn: [
        [0, -angle],
        [30, angle],
        [60, -angle],
      ],
    },
    ...parts,
  );

/**
 * A wavy line from y 58 up to 22, bending 7 to the left and then 7 to the right. It has faded out
 * by frame 54, so in a round of 60 its jump back down is not seen. `start` must leave room for the
 * fades in `rising`, which take 5 frames at the beginning and 6 at the end.
 */
const steam = (x: number, start: number) =>
  rising(start, 54, [0, -10], stroke(6, through(`${x},58 ${x - 7},46 ${x + 7},34 ${x},22`)));

/**
 * One ray above the centre, repeated every 36 degrees; a single key holds its angle for good.
 * SUNNY turns the whole ring by just 36 degrees in a round, which brings each ray to where its
 * neighbour began, so the ring looks the same when it starts over.
 */
const rays = Array.from({ length: 10 }, (_, index) =>
  group(
    { pivot: [100, 100], turn: [[0, index * 36]] },
    piece(SUN, path("M90 36 Q100 10 110 36 Z")),
  ),
);

/**
 * Each drop falls twice in a round, 34 down and 6 to the left. It is invisible from its landing
 * until frame 30 or 60, and goes back up in that time. Later drops land 2 frames later each: the
 * fourth lands at 24 + 3 * 2 = 30, just on the return. A fifth would land at 32, after the key
 * that follows it, and break the order of the frames.
 */
const rain = [56, 84, 112, 140].map((x, index) =>
  group(
    {
      shift: [
        [0, [0, 0]],
        [24 + index * 2, [-6, 34]],
        [30, [0, 0]],
        [54 + index * 2, [-6, 34]],
        [60, [0, 0]],
      ],
      fade: [
        [0, 0],
        [5, 1],
        [20, 1],
        [24 + index * 2, 0],
        [30, 0],
        [35, 1],
        [50, 1],
        [54 + index * 2, 0],
        [60, 0],
      ],
    },
    { curves: [tear([x, 146 + (index % 2) * 8], 1.05)], fill: SKY, line: 4 },
  ),
);

/**
 * `side` is 1 for the right glass and -1 for the left. It mirrors the x values around 100 and the
 * sign of each angle, so both lean 6 degrees outwards, tip 5 inwards at frame 10, swing out and
 * settle by frame 34. The lines in CHEERS start to show at frame 8 to go with that. The piece on
 * top is written in plain coordinates, so it fits only its own side.
 */
const glass = (side: number) =>
  group(
    {
      pivot: [100 + side * 44, 180],
      turn: [
        [0, side * 6],
        [10, side * -5],
        [16, side * 3],
        [24, side * -2],
        [34, side * 6],
        [60, side * 6],
      ],
    },
    piece(
      side < 0 ? WHITE : MIST,
      path(
        `M${100 + side * 76} 78 L${100 + side * 14} 78 L${100 + side * 20} 176 L${100 + side * 70} 176 Z`,
      ),
    ),
    detail(
      { fill: side < 0 ? SUN : BLUSH },
      path(
        `M${100 + side * 71} 96 L${100 + side * 19} 96 L${100 + side * 23} 172 L${100 + side * 67} 172 Z`,
      ),
    ),
    face([100 + side * 45, 126], "glad", "open", { size: 0.66, apart: 30 }),
    ...(side < 0
      ? [piece(WHITE, blob("22,78 26,62 40,64 50,56 62,62 76,60 86,78 70,88 40,88", 1))]
      : [piece(MINT, path("M160 78 L176 48 L184 52 L170 78 Z"))]),
  );

/**
 * Parts are listed from the back to the front, and the order matters: the arms of CACTUS come
 * before its body, and its pot comes last, so that the joins are covered. In LUCK the four leaves
 * point their tips at 100,92, where the round middle hides them.
 */
export const DAYS: Record<string, Sticker> = {
  MORNING: moving(
    60,
    piece(WHITE, path("M146 92 C184 84 186 144 142 142 L144 128 C166 130 166 102 146 106 Z")),
    piece(LILAC, path("M38 74 L154 74 L148 158 C146 176 46 176 44 158 Z")),
    piece("#8a5a44", oval([96, 74], 58, 11)),
    detail({ ink: WHITE, line: 6, opacity: 0.55 }, path("M52 96 L55 126")),
    face([97, 116], "glad", "smile", { size: 1.1 }),
    steam(76, 0),
    steam(98, 3),
    steam(120, 0),
  ),
  SUNNY: moving(
    60,
    group(
      {
        pivot: [100, 100],
        turn: [
          [0, 0],
          [60, 36],
        ],
      },
      ...rays,
    ),
    piece(SUN, oval([100, 100], 58)),
    detail({ ink: WHITE, line: 6, opacity: 0.7 }, through("56,88 62,72 76,60")),
    face([100, 98], "dots", "laugh", { size: 1.15 }),
  ),
  NIGHT: moving(
    60,
    swaying(
      [100, 100],
      4,
      piece(
        SUN,
        path(
          "M112 22 C66 20 32 56 32 102 C32 148 70 182 116 178 C134 176 150 168 160 156 C118 160 92 132 92 96 C92 64 106 40 112 22 Z",
        ),
      ),
      detail({ line: 4.5 }, through("46,104 53,109 61,104"), through("56,130 64,135 72,131")),
      detail({ fill: CORAL, opacity: 0.45 }, oval([54, 120], 7, 5)),
    ),
    ...(
      [
        [138, 60, 17, 0],
        [172, 98, 11, 8],
        [132, 112, 9, 14],
      ] as const
    ).map(([x, y, size, late]) =>
      group(
        {
          pivot: [x, y],
          grow: [
            [0, [1, 1]],
            [15 + late, [0.72, 0.72]],
            [32 + late, [1, 1]],
            [60, [1, 1]],
          ],
        },
        piece(WHITE, star([x, y], size)),
      ),
    ),
  ),
  BIRTHDAY: moving(
    60,
    piece(WHITE, path("M92 72 L108 72 L108 38 L92 38 Z")),
    detail({ ink: CORAL, line: 4.5 }, path("M96 47 L104 43"), path("M96 58 L104 54")),
    group(
      {
        pivot: [100, 34],
        grow: [0, 8, 16, 24, 32, 40, 48, 60].map((at, index): [number, Point] => [
          at,
          index % 2 ? [0.86, 1.14] : [1, 1],
        ]),
      },
      piece(SUN, path("M100 4 Q117 27 100 34 Q83 27 100 4 Z")),
    ),
    piece(CRUST, path("M34 94 L166 94 L162 176 Q100 190 38 176 Z")),
    piece(
      BLUSH,
      path(
        "M34 92 C34 52 166 52 166 92 C166 118 150 118 146 102 C142 122 122 122 118 104 C114 128 88 128 84 106 C80 122 60 122 56 102 C50 118 34 116 34 92 Z",
      ),
    ),
    detail(
      { ink: WHITE, line: 5 },
      path("M62 76 L68 72"),
      path("M130 74 L136 78"),
      path("M98 88 L104 88"),
      path("M74 92 L78 96"),
      path("M124 94 L130 92"),
    ),
    face([100, 142], "glad", "open", { size: 1.05 }),
  ),
  HEART: moving(
    60,
    group(
      {
        pivot: [100, 106],
        grow: [
          [0, [1, 1]],
          [6, [1.08, 1.08]],
          [12, [1, 1]],
          [18, [1.08, 1.08]],
          [28, [1, 1]],
          [60, [1, 1]],
        ],
      },
      { curves: [heart([100, 104], 78)], fill: CORAL },
      detail({ ink: WHITE, line: 7, opacity: 0.65 }, through("36,88 38,68 52,56")),
      face([100, 96], "shut", "smile", { size: 1.3 }),
    ),
  ),
  RAINY: moving(
    60,
    ...rain,
    piece(MIST, cloud([102, 90], 3.9)),
    face([96, 94], "sad", "frown", { size: 1.15 }),
  ),
  CHEERS: moving(
    60,
    glass(1),
    glass(-1),
    ...[
      [84, 40, -14],
      [100, 30, 0],
      [116, 40, 14],
    ].map(([x = 0, y = 0, lean = 0]) =>
      rising(8, 30, [lean / 3, -6], stroke(6, path(`M${x} ${y} L${x + lean * 0.5} ${y - 14}`))),
    ),
  ),
  HUNGRY: still(
    piece("#f6c768", path("M30 48 L170 48 L106 184 Q100 192 94 184 Z")),
    piece(
      CRUST,
      path(
        "M26 66 C16 50 30 36 46 40 C82 26 118 26 154 40 C170 36 184 50 174 66 C126 54 74 54 26 66 Z",
      ),
    ),
    detail({ fill: CORAL, line: 4 }, oval([58, 78], 10), oval([143, 78], 10), oval([102, 150], 9)),
    detail({ ink: MINT, line: 6 }, path("M84 76 L90 72"), path("M116 74 L122 78")),
    face([100, 102], "squeezed", "laugh", { size: 0.95 }),
  ),
  LUCK: still(
    stroke(7, through("100,110 108,150 130,182")),
    ...[45, 135, 225, 315].map((turn) =>
      group(
        { pivot: [100, 92], turn: [[0, turn]] },
        { curves: [heart([100, 48], 36)], fill: MINT },
      ),
    ),
    detail({ fill: MINT }, oval([100, 92], 32)),
    face([100, 88], "glad", "smile", { size: 0.9, apart: 30 }),
  ),
  CACTUS: still(
    ...limb(MINT, through("140,116 162,112 164,84"), 20),
    ...limb(MINT, through("60,122 38,116 38,92"), 20),
    piece(MINT, path("M62 154 L62 76 C62 28 138 28 138 76 L138 154 Z")),
    detail(
      { ink: WHITE, line: 4 },
      ...[
        [78, 62],
        [120, 56],
        [100, 50],
        [164, 96],
        [38, 104],
      ].map(([x = 0, y = 0]) => path(`M${x} ${y} L${x} ${y + 6}`)),
    ),
    face([100, 96], "dots", "smile", { size: 1.05 }),
    placed(
      [124, 36],
      1.1,
      ...[0, 72, 144, 216, 288].map((turn) =>
        group({ turn: [[0, turn]] }, piece(BLUSH, oval([0, -11], 8, 9))),
      ),
      piece(SUN, oval([0, 0], 6.5)),
    ),
    piece(CORAL, path("M52 148 L148 148 L140 188 L60 188 Z")),
    piece(CREAM, path("M46 140 L154 140 L154 156 L46 156 Z")),
  ),
};
