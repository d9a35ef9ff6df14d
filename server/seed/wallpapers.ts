/*
 * Describes chat wallpapers as drawings: a ground colour with further layers of shape and colour
 * on it. Patterns repeat one small tile, while landscapes set a disc above a row of wavy ridges.
 */
import {
  arc,
  below,
  type Drawing,
  disc,
  everywhere,
  type Layer,
  line,
  type Shape,
  tiled,
  union,
} from "./drawing";

function wallpaper(ground: number, ...layers: Layer[]): Drawing {
  // The ground covers everything, so it has to come first.
  return { width: 720, height: 1440, layers: [[everywhere, ground], ...layers] };
}

const dots = tiled(disc([0, 0], 0.7), 8);
const crosses = tiled(union(line([-1, 0], [1, 0], 0.25), line([0, -1], [0, 1], 0.25)), 12.5);
const ripples = tiled(arc([0, -2], { radius: 3.5, spread: 1, stroke: 0.3 }), 12.5);

/** Quiet enough to read messages on. */
export const PATTERNS = {
  LINEN: wallpaper(0xf5f1e8, [dots, 0xddd3bf]),
  MIST: wallpaper(0xeceefc, [crosses, 0xc5cbf5]),
  POND: wallpaper(0xe4f3ee, [ripples, 0xb3dccd]),
  MIDNIGHT: wallpaper(0x16152e, [crosses, 0x312f5e]),
};

/** Ridges one in front of the other, from `top` down to the lower edge. */
function ridges(top: number, swell: number, colours: number[]): Layer[] {
  return colours.map((colour, index) => {
    // Dividing by the count keeps the last ridge above the lower edge at 200: four colours from 98
    // give 98, 123.5, 149 and 174.5.
    const level = top + ((200 - top) * index) / colours.length;
    const ridge: Shape = below(
      (x) => level + swell * Math.sin(x / 21 + index * 2.1) + (swell / 3) * Math.sin(x / 9 + index),
    );
    // Each shape reaches downwards, so the order of colours runs from the farthest ridge to the
    // nearest.
    return [ridge, colour];
  });
}

export const LANDSCAPES = {
  DUNES: wallpaper(
    0xfde8d0,
    [disc([68, 78], 15), 0xfbc98c],
    ...ridges(98, 6, [0xf4b683, 0xe89a6c, 0xd37c5c, 0xae5f52]),
  ),
  HILLS: wallpaper(
    0xe3f2ee,
    [disc([28, 56], 10), 0xfdf7dc],
    ...ridges(88, 8, [0xb4dccb, 0x86c3ad, 0x58a48f, 0x37806f]),
  ),
  TIDE: wallpaper(
    0x1b1a45,
    [disc([70, 44], 9), 0xe4e7fd],
    ...ridges(104, 3, [0x2b2878, 0x3631a0, 0x4a48c2, 0x6a70dc]),
  ),
};
