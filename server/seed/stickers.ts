/*
 * Builds faces and signs as stacks of coloured layers, out of shapes that are functions from a
 * point to a number. `sticker` puts the rim first, then the body, then the features, so that what
 * comes later lies on top. `face` and `badge` settle the body and leave the rest to their callers,
 * and the constants before them are parts to choose from. Positions are centred on 50,50, and y
 * grows downwards.
 */
import {
  arc,
  below,
  box,
  type Drawing,
  disc,
  grown,
  type Layer,
  line,
  mirrored,
  overlap,
  type Point,
  type Shape,
  union,
  without,
} from "./drawing";

const INK = 0x24224a;
const WHITE = 0xffffff;
const SUN = 0xffc94d;
const CORAL = 0xf2616b;
const SKY = 0x6cb8f4;
const MINT = 0x5fcfa4;
const LILAC = 0x96a2f6;

/** A body with a white rim, as if cut from a sheet, and what is drawn on it. */
function sticker(body: Shape, colour: number, ...features: Layer[]): Drawing {
  const rim: Layer[] = [
    [grown(body, 4.5), INK, 0.12],
    [grown(body, 3.5), WHITE],
  ];
  return { width: 320, height: 320, layers: [...rim, [body, colour], ...features] };
}

/**
 * Two thick strokes run down to [x, y + size] and make the lobes, and `corner` adds the point
 * below them. For [50, 38] and 22 the strokes start at x 28 and 72 and meet at 50,60, and the
 * point ends at 50,82.
 */
function heart([x, y]: Point, size: number): Shape {
  const tip: Point = [x, y + size];
  const lobe = (side: number) => line([x + side * size, y], tip, size / Math.SQRT2);
  const point = (px: number, py: number) => (Math.abs(px - x) + py - y - 2 * size) / Math.SQRT2;
  // The larger of two distances keeps only what is inside both: below y + size and above the
  // slanting sides. Without the second bound the wedge would go on upwards between the lobes and
  // past them.
  const corner: Shape = (px, py) => Math.max(point(px, py), y + size - py);
  return union(lobe(-1), lobe(1), corner);
}

const ink = (...shapes: Shape[]): Layer => [union(...shapes), INK];
const eyes = mirrored(line([37, 42], [37, 46], 3.6));
const gladEyes = mirrored(arc([36, 47], { radius: 6, spread: 1.3, side: -1 }));
const shutEyes = mirrored(arc([36, 43], { radius: 6, spread: 1.2 }));
const smile = arc([50, 51], { radius: 15, spread: 0.9, stroke: 2.2 });
const cheeks: Layer = [mirrored(disc([26, 57], 5.5)), CORAL, 0.45];
/**
 * What is left of the disc goes from y 57 to 72. LAUGH overlaps its tongue with this same shape,
 * so that the tongue can't reach past the lips.
 */
const openMouth = overlap(
  disc([50, 56], 16),
  below(() => 57),
);

const face = (colour: number, ...features: Layer[]) =>
  sticker(box([10, 12], [90, 88], 34), colour, ...features);

export const FACES = {
  SMILE: face(SUN, cheeks, ink(eyes, smile)),
  LAUGH: face(SUN, ink(gladEyes, openMouth), [overlap(openMouth, disc([50, 75], 10)), CORAL]),
  WINK: face(
    MINT,
    cheeks,
    ink(line([37, 42], [37, 46], 3.6), line([58, 45], [69, 43], 2.2), smile),
  ),
  LOVE: face(SUN, [mirrored(heart([34, 39], 5.5)), CORAL], ink(smile)),
  WOW: face(LILAC, ink(eyes, line([50, 62], [50, 67], 7))),
  SAD: face(SKY, ink(eyes, arc([50, 78], { radius: 14, spread: 0.8, side: -1 })), [
    line([69, 55], [70, 61], 3.4),
    WHITE,
  ]),
  CROSS: face(
    CORAL,
    ink(mirrored(disc([37, 48], 3.6)), mirrored(line([29, 36], [43, 41], 2))),
    ink(line([41, 66], [59, 66], 2.2)),
  ),
  SLEEPY: face(LILAC, cheeks, ink(shutEyes, disc([50, 64], 3.5))),
};

const rays = Array.from({ length: 8 }, (_, index) => {
  const at = (radius: number): Point => [
    50 + radius * Math.cos((index * Math.PI) / 4),
    50 + radius * Math.sin((index * Math.PI) / 4),
  ];
  return line(at(33), at(39), 4);
});

const badge = (colour: number, sign: Shape) => sticker(disc([50, 50], 39), colour, [sign, WHITE]);

export const SIGNS = {
  HEART: sticker(heart([50, 38], 22), CORAL, [line([24, 38], [29, 31], 3), WHITE, 0.6]),
  YES: badge(MINT, union(line([32, 52], [45, 65], 5), line([45, 65], [69, 37], 5))),
  NO: badge(CORAL, mirrored(line([36, 36], [64, 64], 5))),
  MORNING: sticker(
    union(disc([50, 50], 24), ...rays),
    SUN,
    ink(mirrored(disc([42, 46], 2.4)), arc([50, 50], { radius: 9, spread: 0.9, stroke: 1.6 })),
  ),
  NIGHT: sticker(without(disc([50, 50], 38), disc([70, 36], 29)), LILAC),
  THINKING: sticker(union(box([10, 20], [90, 70], 24), line([28, 66], [20, 78], 5)), SKY, [
    union(mirrored(disc([33, 45], 5)), disc([50, 45], 5)),
    WHITE,
  ]),
};
