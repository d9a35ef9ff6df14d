import { arc, box, type Drawing, disc, everywhere, type Layer, line, union } from "./drawing";

const THEMES = {
  l: { ground: 0xf4f5fd, quiet: 0xd5d9f7, accent: 0x3631c6 },
  d: { ground: 0x16152e, quiet: 0x312f5e, accent: 0x96a2f6 },
};

/** Add a friend, write to them, and it stays locked. */
function scenes({ ground, quiet, accent }: typeof THEMES.l): Layer[][] {
  return [
    [
      [union(disc([45, 36], 13), box([22, 54], [68, 80], 12)), quiet],
      [disc([70, 66], 12), accent],
      [union(line([65, 66], [75, 66], 1.4), line([70, 61], [70, 71], 1.4)), ground],
    ],
    [
      [union(box([14, 22], [64, 38], 8), box([14, 62], [52, 78], 8)), quiet],
      [box([34, 42], [86, 58], 8), accent],
    ],
    [
      [arc([50, 42], { radius: 14, spread: 1.9, side: -1, stroke: 3.5 }), quiet],
      [box([27, 44], [73, 79], 8), accent],
      [line([50, 57], [50, 66], 3), ground],
    ],
  ];
}

/** By file name: l1 to l3 for the light theme, d1 to d3 for the dark one. */
export const TUTORIAL_PICTURES = new Map<string, Drawing>(
  Object.entries(THEMES).flatMap(([letter, theme]) =>
    scenes(theme).map((scene, index): [string, Drawing] => [
      `${letter}${index + 1}`,
      { width: 720, height: 720, layers: [[everywhere, theme.ground], ...scene] },
    ]),
  ),
);
