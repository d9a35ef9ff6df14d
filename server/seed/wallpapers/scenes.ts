/*
 * Draws four scenes as SVG text: ridges under a sun, branches with leaves, tiles of quarter rings
 * and a moonlit sea. Shapes come from plain arithmetic without chance, so the same arguments give
 * the same text. The parts go to picture() in painting order, where later ones cover earlier ones.
 * Gradients and repeated shapes are used by their id, which has to be unique within one drawing.
 */
import { curve, fill, glow, HEIGHT, type Point, picture, shade, WIDTH } from "./svg";

type Ridge = readonly [top: string, bottom: string];

interface Landscape {
  /**
   * Needs at least two colours, since stopsOf divides by their number less one.
   */
  sky: readonly string[];
  sun: { centre: Point; radius: number; colour: string; halo: string };
  /** Where the furthest ridge stands, and how much each wave rises. */
  horizon: number;
  swell: number;
  /** From the furthest to the nearest. */
  ridges: readonly Ridge[];
}

const disc = ([x, y]: Point, radius: number, paint: string) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${paint}"/>`;

/** Ridges one in front of the other, down to the lower edge. */
export function landscape({ sky, sun, horizon, swell, ridges }: Landscape): string {
  // The 0.4 keeps the nearest ridge 1.4 steps above the lower edge. With a horizon of 440 and four
  // ridges, a step is 520 / 4.4 = 118, so that ridge stands at 795, about 165 from the bottom.
  const step = (HEIGHT - horizon) / (ridges.length + 0.4);
  const layers = ridges.map((stops, index) => {
    const level = horizon + step * index;
    const rise = swell * (1 + index * 0.25);
    const points: Point[] = [];
    for (let x = -40; x <= WIDTH + 40; x += 24) {
      // The index shifts both waves, or all ridges would run parallel. Their sum stays within
      // 1.35, so a swell of 22 moves the furthest ridge by less than 30.
      const wave = Math.sin(x / 118 + index * 2.3) + 0.35 * Math.sin(x / 47 + index * 1.3);
      points.push([x, level + rise * wave]);
    }
    const shape = `${curve(points)}V${HEIGHT}H-40Z`;
    return (
      shade({ id: `r${index}`, stops: stops.map((colour) => [colour]) }) +
      `<path d="${shape}" fill="url(#r${index})"/>`
    );
  });
  return picture(
    shade({ id: "s", stops: sky.map((colour) => [colour]) }),
    glow({
      id: "h",
      centre: sun.centre,
      radius: sun.radius * 5,
      stops: [
        [sun.halo, 0.7],
        [sun.halo, 0],
      ],
    }),
    fill("url(#s)"),
    fill("url(#h)"),
    disc(sun.centre, sun.radius, sun.colour),
    ...layers,
  );
}

/** A leaf from 0,0 upwards, and the line in its middle. */
const LEAF = "M0 0C-34-26-38-78 0-124C38-78 34-26 0 0Z";

interface Branch {
  root: Point;
  angle: number;
  size: number;
  colour: string;
  leaves: number;
}

function branch({ root: [x, y], angle, size, colour, leaves }: Branch): string {
  // Five leaves give a stem of 270: pairs sit 30, 76, 122, 168 and 214 above the root, and a
  // single leaf at 256 covers the tip.
  const length = leaves * 46 + 40;
  const pairs = Array.from({ length: leaves }, (_, index) => {
    const height = -30 - index * 46;
    const scale = (1 - index * 0.09).toFixed(2);
    return [-58, 58]
      .map(
        (turn) =>
          `<use href="#l" transform="translate(0 ${height})rotate(${turn})scale(${scale})"/>`,
      )
      .join("");
  });
  return (
    `<g transform="translate(${x} ${y})rotate(${angle})scale(${size})" fill="${colour}">` +
    `<path d="M0 20V-${length}" stroke="${colour}" stroke-width="5"/>${pairs.join("")}` +
    `<use href="#l" transform="translate(0 -${length - 14})scale(.7)"/></g>`
  );
}

export function foliage(ground: Ridge, ...branches: Branch[]): string {
  return picture(
    shade({ id: "g", stops: ground.map((colour) => [colour]) }),
    `<defs><path id="l" d="${LEAF}"/></defs>`,
    fill("url(#g)"),
    ...branches.map(branch),
  );
}

/** Quarter rings on a grid, each tile turned its own way. */
export function arches(ground: string, colours: readonly string[]): string {
  const tile = 120;
  // Quarter turns. Steps of 5 through these 28 characters reach each one before any repeats, as 5
  // and 28 share no factor. Tile 3 reads character 15, a 1, and is turned by 90 degrees.
  const turns = "0213302112030231213002311203";
  const rings = colours.map((colour, index) => {
    // Quarter discs, the largest first, so the next one leaves only a ring of it. Five colours
    // give radii of 120, 96, 72, 48 and 24.
    const radius = tile - index * (tile / colours.length);
    return `<path d="M0 0H${radius}A${radius} ${radius} 0 0 1 0 ${radius}Z" fill="${colour}"/>`;
  });
  const tiles = Array.from({ length: 32 }, (_, index) => {
    const [x, y] = [(index % 4) * tile + tile / 2, Math.floor(index / 4) * tile + tile / 2];
    const turn = Number(turns[(index * 5) % turns.length]) * 90;
    return `<use href="#t" transform="translate(${x} ${y})rotate(${turn})translate(-60 -60)"/>`;
  });
  return picture(fill(ground), `<defs><g id="t">${rings.join("")}</g></defs>`, ...tiles);
}

/** Night over the sea: a moon, and its light broken by the waves. */
export function sea(): string {
  const glints = Array.from({ length: 34 }, (_, index) => {
    const y = 508 + index * (8 + index * 0.28);
    const width = 46 + 60 * Math.abs(Math.sin(index * 2.4)) + index * 2.2;
    const x = 318 + 14 * Math.sin(index * 1.7) - width / 2;
    const strength = (0.5 - index * 0.0115).toFixed(2);
    return `<rect x="${x.toFixed(0)}" y="${y.toFixed(0)}" width="${width.toFixed(0)}" height="3" rx="1.5" opacity="${strength}"/>`;
  });
  const stars = Array.from({ length: 46 }, (_, index) => {
    // Remainders scatter the stars the same way each time, and 430 keeps them above the sea, which
    // begins at 500. Star 1 lands on 197,98.
    const [x, y] = [(index * 197) % WIDTH, (index * index * 37 + index * 61) % 430];
    return `<circle cx="${x}" cy="${y}" r="${index % 5 === 0 ? 1.5 : 0.9}" opacity="${index % 3 === 0 ? 0.7 : 0.35}"/>`;
  });
  // The halo lies over the stars and under the moon. Moon, halo and glints are all placed around x
  // = 318, so they have to be moved together.
  return picture(
    shade({ id: "s", stops: [["#0b0f33"], ["#262a78"], ["#5b57b8"]] }),
    shade({ id: "w", stops: [["#3b3f9a"], ["#171a55"], ["#090b2a"]] }),
    glow({
      id: "h",
      centre: [318, 300],
      radius: 260,
      stops: [
        ["#aab2ff", 0.55],
        ["#aab2ff", 0],
      ],
    }),
    '<rect width="480" height="500" fill="url(#s)"/>',
    `<g fill="#fff">${stars.join("")}</g>`,
    '<rect width="480" height="500" fill="url(#h)"/>',
    disc([318, 300], 44, "#eef0ff"),
    '<rect y="500" width="480" height="460" fill="url(#w)"/>',
    `<g fill="#dfe3ff">${glints.join("")}</g>`,
  );
}
