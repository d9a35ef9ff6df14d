/*
 * Builds two kinds of calm wallpaper as SVG text, blurred lights and wavy lines, both on a
 * vertical pair of ground colours. Gradients and the wave are defined once under an id and then
 * referred to by it.
 */
import { curve, fill, glow, type Point, picture, shade, WIDTH } from "./svg";

interface Light {
  colour: string;
  centre: Point;
  radius: number;
  opacity: number;
}

/** Soft lights on an even ground. */
export function lights(ground: readonly [top: string, bottom: string], ...all: Light[]): string {
  // Opacity falls to 55% at 0.45 of the radius: 0.8 becomes 0.44, then 0. The index in the id
  // pairs each gradient with its fill below.
  const fades = all.map(({ colour, centre, radius, opacity }, index) =>
    glow({
      id: `l${index}`,
      centre,
      radius,
      stops: [
        [colour, opacity],
        [colour, opacity * 0.55, 0.45],
        [colour, 0],
      ],
    }),
  );
  return picture(
    shade({ id: "g", stops: ground.map((colour) => [colour]) }),
    ...fades,
    fill("url(#g)"),
    ...all.map((_, index) => fill(`url(#l${index})`)),
  );
}

interface Silk {
  ground: readonly [top: string, bottom: string];
  ink: string;
  strength: number;
}

const LINES = 74;
const STEP = 16;

/** One long wave, laid down again and again a little further on. */
export function silk({ ground, ink, strength }: Silk): string {
  const points: Point[] = [];
  // The wave overshoots the width on both sides, so shifting a copy by up to 70 bares no edge.
  for (let x = -WIDTH; x <= 2 * WIDTH; x += 20) {
    points.push([x, 46 * Math.sin(x / 74) + 22 * Math.sin(x / 31 + 1)]);
  }
  const lines = Array.from({ length: LINES }, (_, line) => {
    const x = 70 * Math.sin(line / 13);
    // The wave swings at most 68, so the first line, at -90, lies wholly above the top.
    const y = line * STEP - 90;
    return `<use href="#w" x="${x.toFixed(1)}" y="${y}"/>`;
  });
  return picture(
    shade({ id: "g", stops: ground.map((colour) => [colour]) }),
    fill("url(#g)"),
    `<defs><path id="w" d="${curve(points)}"/></defs>`,
    `<g fill="none" stroke="${ink}" stroke-opacity="${strength}" stroke-width="1.2">`,
    ...lines,
    "</g>",
  );
}
