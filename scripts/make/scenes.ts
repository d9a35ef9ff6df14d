/** Draws the pictures of the guides. Their ring is the kit's: npx tsx scripts/make/scenes.ts */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { SCENES } from "../../src/ui/kit/marks/scenes";

const { resolve } = createRequire(import.meta.url);
const FOLDER = new URL("../../src/assets/art/scenes/", import.meta.url);
const GRID = 256;
const GAP = 3.8;

/** A drawing as wide as `side`, around a point of the 130 square. */
function place(drawing: string, [x, y]: [number, number], side: number) {
  const source = readFileSync(resolve(`@phosphor-icons/core/fill/${drawing}-fill.svg`), "utf8");
  const scale = side / GRID;
  const [left, top] = [x - side / 2, y - side / 2];
  return {
    path: `<path transform="translate(${left} ${top}) scale(${scale})" d="${/ d="([^"]+)"/.exec(source)?.[1]}"`,
    /** So many points of the 130 square, in the drawing's own measure. */
    points: (count: number) => (count / scale).toFixed(1),
  };
}

function draw([hatched, solid]: readonly [string, string]): string {
  const back = place(hatched, [58, 58], 60);
  const front = place(solid, [82, 82], 38);
  return [
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 130 130">',
    '<pattern id="h" width="3.2" height="3.2" patternUnits="userSpaceOnUse" patternTransform="rotate(-35)">',
    '<rect width="3.2" height="1.2" fill="#fff"/></pattern>',
    '<mask id="m" stroke-linejoin="round">',
    `${back.path} fill="none" stroke="#fff" stroke-width="${back.points(1.6)}"/>`,
    `<clipPath id="c">${back.path}/></clipPath>`,
    '<rect width="130" height="130" fill="url(#h)" clip-path="url(#c)"/>',
    `${front.path} stroke="#000" stroke-width="${front.points(2 * GAP)}"/>`,
    `${front.path} fill="#fff"/></mask>`,
    '<rect width="130" height="130" mask="url(#m)"/></svg>\n',
  ].join("");
}

mkdirSync(FOLDER, { recursive: true });
for (const [name, drawings] of Object.entries(SCENES)) {
  writeFileSync(new URL(`${name}.svg`, FOLDER), draw(drawings));
}
