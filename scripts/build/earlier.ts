import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const ASSETS = "assets";
const LIST = "earlier.json";
const KEPT_RELEASES = 5;

/** Keeps `assets/`, since files there never change under their names, and empties the rest. */
export function clearForRelease(dir: string): void {
  mkdirSync(join(dir, ASSETS), { recursive: true });
  const others = readdirSync(dir).filter((name) => name !== ASSETS && name !== LIST);
  const compressed = readdirSync(join(dir, ASSETS)).filter((name) => /\.(br|gz)$/.test(name));
  for (const name of [...others, ...compressed.map((name) => join(ASSETS, name))]) {
    rmSync(join(dir, name), { recursive: true });
  }
}

/**
 * A phone runs its release until the app is closed, and asks for one of its pages only when
 * somebody opens that. So files of the last releases stay: the list names those that only they had,
 * newest first. Returns all files that don't belong to the `current` release.
 */
export function keepEarlierAssets(dir: string, current: ReadonlySet<string>): Set<string> {
  const list = join(dir, LIST);
  const listed: string[][] = existsSync(list) ? JSON.parse(readFileSync(list, "utf8")) : [];
  const known = new Set([...current, ...listed.flat()]);
  const stored = readdirSync(join(dir, ASSETS)).map((name) => `${ASSETS}/${name}`);
  const earlier = [stored.filter((file) => !known.has(file)), ...listed]
    .map((files) => files.filter((file) => !current.has(file)))
    .filter((files) => files.length > 0)
    .slice(0, KEPT_RELEASES);
  const kept = new Set(earlier.flat());
  for (const file of stored) if (!current.has(file) && !kept.has(file)) rmSync(join(dir, file));
  writeFileSync(list, JSON.stringify(earlier));
  return kept.add(LIST);
}
