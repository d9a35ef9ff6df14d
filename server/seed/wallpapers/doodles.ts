/*
 * Scatters icons from an npm package over a two-colour ground and returns the SVG text. Each icon
 * is embedded once, and the grid of places refers to it by id.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { fill, HEIGHT, picture, shade, WIDTH } from "./svg";

/**
 * ES modules have no require of their own; this one finds files inside installed packages.
 */
const { resolve } = createRequire(import.meta.url);

const THINGS = [
  "chat-teardrop",
  "coffee",
  "key",
  "sailboat",
  "heart",
  "cactus",
  "paper-plane-tilt",
  "moon",
  "guitar",
  "ice-cream",
  "bicycle",
  "lock-simple",
  "butterfly",
  "planet",
  "cat",
  "umbrella",
  "camera",
  "leaf",
  "balloon",
  "envelope-simple",
  "music-notes",
  "tent",
  "rocket",
];

/** Phosphor Icons, MIT licence. Each is 256 units wide. */
function thing(name: string): string {
  const source = readFileSync(resolve(`@phosphor-icons/core/light/${name}-light.svg`), "utf8");
  // Without its own svg tags the icon's content can sit in a group that use elements repeat.
  return `<g id="${name}">${source.replace(/<\/?svg[^>]*>/g, "")}</g>`;
}

const STEP = 68;
const SIZE = 34;

interface Doodles {
  ground: readonly [top: string, bottom: string];
  ink: string;
  strength: number;
}

/** Small things in staggered rows, each tilted its own way. */
export function doodles({ ground, ink, strength }: Doodles): string {
  const places: string[] = [];
  // Rows and columns run past the edges, so icons are cut off there instead of leaving a bare
  // strip.
  for (let row = 0; row * STEP < HEIGHT + STEP; row++) {
    const start = row % 2 === 0 ? STEP / 2 : 0;
    for (let x = start; x < WIDTH + STEP; x += STEP) {
      const index = places.length;
      // Plain arithmetic instead of chance gives the same picture on each call. Tilts lie between
      // -25 and 24 degrees: index 1 gives 12, index 2 gives -1.
      const tilt = ((index * 37) % 50) - 25;
      const scale = ((SIZE + ((index * 13) % 9)) / 256).toFixed(3);
      // SVG applies these from right to left: the icon's middle moves to the origin first, so it
      // scales and turns about its own centre.
      const place = `translate(${x} ${row * STEP})rotate(${tilt})scale(${scale})translate(-128 -128)`;
      places.push(`<use href="#${THINGS[index % THINGS.length]}" transform="${place}"/>`);
    }
  }
  return picture(
    shade({ id: "g", stops: ground.map((colour) => [colour]) }),
    `<defs>${THINGS.map(thing).join("")}</defs>`,
    fill("url(#g)"),
    `<g fill="${ink}" fill-opacity="${strength}">${places.join("")}</g>`,
  );
}
