// Draws the pictures of the tour that a new phone is given: npx tsx scripts/make/tutorial.ts
import { mkdirSync, writeFileSync } from "node:fs";
import {
  arc,
  box,
  disc,
  grown,
  type Layer,
  line,
  overlap,
  type Point,
  paint,
  type Shape,
  union,
} from "./drawing";
import { encodeIndexedPng } from "./indexedPng";

const FOLDER = "server/seed/tutorial";

const THEMES = {
  l: { ground: 0xf4f5fd, quiet: 0xd5d9f7, engraving: 0x3631c6, ink: 0x6f76c9 },
  d: { ground: 0x10164a, quiet: 0x2c347e, engraving: 0x96a2f6, ink: 0x96a2f6 },
};
type Theme = typeof THEMES.l;

const ACTION = 0x4038e8;
const GLOW = 0x96a2f6;
const WHITE = 0xffffff;
const FADING = 0xffe05e;
const DARK = 0x111111;

const CENTRE: Point = [50, 50];
const SIDE = 840;
const HAIRLINE = 0.07;

/** A band of `strands` waves around the centre, each shifted a little against the last. */
const rosette =
  ({ radius = 40, swing = 5, waves = 12, strands = 8 }): Shape =>
  (x, y) => {
    const [dx, dy] = [x - CENTRE[0], y - CENTRE[1]];
    const distance = Math.sqrt(dx * dx + dy * dy);
    const angle = Math.atan2(dy, dx);
    const scallop = swing * 0.16 * Math.cos(12 * angle);
    const height = (distance - radius - scallop) / swing;
    if (Math.abs(height) >= 1) return (Math.abs(height) - 1) * swing;
    // A point lies on a strand when the phase that would lead a wave through it is that strand's.
    const step = (2 * Math.PI) / strands;
    const rise = Math.asin(height);
    const miss = (phase: number) => Math.abs(phase - Math.round(phase / step) * step);
    const nearest = Math.min(miss(rise - waves * angle), miss(Math.PI - rise - waves * angle));
    return nearest / Math.hypot(1 / (swing * Math.cos(rise)), waves / distance) - HAIRLINE;
  };

const seal = ({ ground, engraving }: Theme): Layer[] => [
  [rosette({ radius: 41.5, swing: 7, waves: 12, strands: 7 }), engraving, 0.4],
  [rosette({ radius: 33.5, swing: 3.2, waves: 18, strands: 6 }), engraving, 0.6],
  [disc(CENTRE, 31.2), engraving, 0.6],
  [disc(CENTRE, 31), ground],
];

const dots = (xs: number[], y: number, radius: number) =>
  union(...xs.map((x) => disc([x, y], radius)));

/** A card with a face and nine digits, about to be added. */
function quonCard({ ground }: Theme): Layer[] {
  const portrait = disc([36.5, 44], 5.5);
  const digits = [32.3, 46.4, 60.5].flatMap((x) => [x, x + 3.6, x + 7.2]);
  const badge = disc([70, 36], 5.2);
  return [
    [box([26.5, 34.5], [73.5, 65.5], 4.5), ACTION],
    [portrait, GLOW],
    [overlap(portrait, union(disc([36.5, 42.8], 2.1), disc([36.5, 50], 4.3))), WHITE],
    [line([46, 42], [60, 42], 1.1), WHITE],
    [line([46, 46.4], [54, 46.4], 0.8), GLOW],
    [dots(digits, 57.5, 1.3), WHITE],
    [grown(badge, 1), ground],
    [badge, GLOW],
    [union(line([67.7, 36], [72.3, 36], 0.6), line([70, 33.7], [70, 38.3], 0.6)), DARK],
  ];
}

/** Three bubbles; the last one's clock is running. */
function conversation({ ground, quiet, ink }: Theme): Layer[] {
  const clock = disc([58, 68], 4.4);
  return [
    [union(box([31, 29], [61, 39], 4.5), box([31, 34], [37, 39], 1)), quiet],
    [line([36, 34], [55, 34], 0.9), ink],
    [union(box([39, 42], [75, 57], 4.5), box([69, 51], [75, 57], 1)), ACTION],
    [union(line([44.5, 47.3], [69.5, 47.3], 0.9), line([44.5, 51.7], [60, 51.7], 0.9)), WHITE],
    [union(box([31, 60], [58, 70], 4.5), box([31, 65], [37, 70], 1)), quiet],
    [line([36, 65], [42, 65], 0.9), ink],
    [dots([45.5, 48.5, 51.5], 65, 0.9), ink, 0.5],
    [grown(clock, 0.9), ground],
    [clock, FADING],
    [union(line([58, 68], [58, 65.6], 0.5), line([58, 68], [59.8, 69], 0.5)), DARK],
  ];
}

/** A padlock over a PIN with one digit to go. */
function padlock({ quiet, engraving }: Theme): Layer[] {
  const bow = arc([50, 37], { radius: 8, spread: Math.PI / 2, side: -1, stroke: 1.9 });
  return [
    [union(bow, line([42, 37], [42, 43], 1.9), line([58, 37], [58, 43], 1.9)), GLOW],
    [box([35.5, 41], [64.5, 63], 4.5), ACTION],
    [union(disc([50, 50], 2.6), line([50, 51], [50, 55.6], 1.1)), WHITE],
    [dots([41, 47, 53], 70, 1.7), engraving],
    [disc([59, 70], 1.7), quiet],
  ];
}

// The pictures have no words: the app adds those.
mkdirSync(FOLDER, { recursive: true });
for (const [letter, theme] of Object.entries(THEMES)) {
  for (const [index, scene] of [quonCard, conversation, padlock].entries()) {
    const pixels = paint([...seal(theme), ...scene(theme)], SIDE);
    writeFileSync(`${FOLDER}/${letter}${index + 1}.png`, encodeIndexedPng(pixels, SIDE));
  }
}
