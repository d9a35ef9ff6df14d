import { readFile } from "node:fs/promises";

/** One file of the catalogue. */
export interface Picture {
  /** With its dot; the app knows by it how to show the file. */
  extension: ".png" | ".svg" | ".json";
  width: number;
  height: number;
  render(): Promise<Buffer>;
}

/** A square one that a script in `scripts/make` has drawn. */
export const storedPng = (file: URL, side: number): Picture => ({
  extension: ".png",
  width: side,
  height: side,
  render: () => readFile(file),
});
