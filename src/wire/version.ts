/** Peers switch features off for versions below 6.2.7. */
export const APP_VERSION = "6.3.0";
export const APP_BUILD = "630";

/** Compares piece by piece, as numbers. A missing piece counts 0, and so does a missing version. */
export function isVersionAtLeast(version: string | null | undefined, minimum: string): boolean {
  const piecesOf = (text: string) =>
    text.split(".").map((piece) => Number.parseInt(piece, 10) || 0);
  const pieces = piecesOf(version ?? "");
  const differences = piecesOf(minimum).map((needed, place) => (pieces[place] ?? 0) - needed);
  return (differences.find((difference) => difference !== 0) ?? 0) >= 0;
}
