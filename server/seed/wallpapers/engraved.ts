import { fill, glow, loop, type Point, picture, shade } from "./svg";

const WAVES = 12;
/** Of a wave. */
const SPREAD = 0.6;

interface Band {
  radius: number;
  /** How far the line swings to both sides of the radius. */
  swing: number;
  /** How often the line is drawn, each time turned a little further. */
  lines: number;
}

/**
 * One wavy ring, turned again and again until its lines weave. The turns stop short of a whole wave,
 * or the petals would vanish.
 */
function band({ radius, swing, lines }: Band, id: string): string {
  const ring = loop(
    (angle) => radius + swing * Math.cos(WAVES * angle) + (swing / 5) * Math.cos(3 * WAVES * angle),
    WAVES * 12,
  );
  const turns = Array.from({ length: lines }, (_, line) => {
    const degrees = ((line / (lines - 1) - 0.5) * SPREAD * 360) / WAVES;
    return `<use href="#${id}" transform="rotate(${degrees.toFixed(2)})"/>`;
  });
  return `<path id="${id}" d="${ring}"/>${turns.join("")}`;
}

const BANDS: readonly Band[] = [
  { radius: 58, swing: 7, lines: 8 },
  { radius: 92, swing: 20, lines: 10 },
  { radius: 150, swing: 34, lines: 13 },
  { radius: 236, swing: 46, lines: 16 },
  { radius: 350, swing: 60, lines: 20 },
];

interface Engraving {
  ground: readonly [top: string, bottom: string];
  ink: string;
  /** How strong the lines are at the rosettes' centres; they fade outwards. */
  strength: number;
  /** A breath of colour behind the rosettes. */
  light: readonly [colour: string, opacity: number];
}

const CENTRES: readonly Point[] = [
  [392, 208],
  [62, 792],
];

/** Two rosettes, like the watermark of a banknote. */
export function engraving({ ground: [top, bottom], ink, strength, light }: Engraving): string {
  const [colour, opacity] = light;
  const lights = CENTRES.map((centre, index) =>
    glow({
      id: `l${index}`,
      centre,
      radius: 420,
      stops: [
        [colour, opacity],
        [colour, 0],
      ],
    }),
  );
  const rosettes = CENTRES.map(([x, y]) => `<use href="#r" x="${x}" y="${y}"/>`);
  return picture(
    "<defs>",
    shade({ id: "g", stops: [[top], [bottom]] }),
    ...lights,
    glow({
      id: "i",
      centre: [0, 0],
      radius: 480,
      stops: [
        [ink, strength],
        [ink, strength * 0.7, 0.45],
        [ink, 0],
      ],
    }),
    '<g id="r" fill="none" stroke="url(#i)" stroke-width=".7">',
    ...BANDS.map((each, index) => band(each, `b${index}`)),
    "</g></defs>",
    fill("url(#g)"),
    ...CENTRES.map((_, index) => fill(`url(#l${index})`)),
    ...rosettes,
  );
}
