/** Collects the drawings that the icon tables name into sprites, which cost no script. */
import { readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { DRAWINGS, duotoneOf, isFirstSeen } from "../../src/ui/kit/icons/registry";

const { resolve } = createRequire(import.meta.url);

function symbolOf(drawing: string): string {
  // A regular drawing has no weight in its name, so `heart` is read from the folder `regular` and
  // `heart-bold` from `bold`.
  const weight = /-(bold|fill|duotone)$/.exec(drawing)?.[1] ?? "regular";
  const source = readFileSync(resolve(`@phosphor-icons/core/${weight}/${drawing}.svg`), "utf8");
  // Drops only the outer tags; the symbol states the viewBox anew.
  const shapes = source.replace(/<\/?svg[^>]*>/g, "");
  return `<symbol id="${drawing}" viewBox="0 0 256 256">${shapes}</symbol>`;
}

/**
 * Names may repeat in the list, yet an id must be unique within a sprite, hence the set. Sorting
 * keeps the output the same when the table is merely reordered.
 */
function writeSprite(name: string, drawings: string[]): void {
  const lines = [
    '<svg xmlns="http://www.w3.org/2000/svg">',
    "<!-- Phosphor Icons, MIT licence. Written by scripts/make/icons.ts. -->",
    ...[...new Set(drawings)].sort().map(symbolOf),
    "</svg>\n",
  ];
  writeFileSync(new URL(`../../src/assets/art/${name}.svg`, import.meta.url), lines.join("\n"));
}

const drawings = Object.values(DRAWINGS);
writeSprite("icons-first", drawings.filter(isFirstSeen));
writeSprite(
  "icons",
  drawings.filter((drawing) => !isFirstSeen(drawing)),
);
writeSprite("icons-duotone", drawings.map(duotoneOf));
