import { type Drawing, renderPng } from "./drawing";

/** One file of the catalogue. */
export interface Picture {
  /** With its dot; the app knows by it how to show the file. */
  extension: ".png" | ".svg" | ".json";
  width: number;
  height: number;
  render(): Promise<Buffer>;
}

export function drawn(drawing: Drawing): Picture {
  const { width, height } = drawing;
  return { extension: ".png", width, height, render: () => renderPng(drawing) };
}
