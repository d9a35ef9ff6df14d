const PREVIEW_BYTES = 51_200;
const LARGEST_BYTES = 5_242_880;

export interface TextPreview {
  text: string;
  isCut: boolean;
}

/** Some editors write UTF-16, and then say so in the first two bytes. */
function encodingOf([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xfe) return "utf-16le";
  return first === 0xfe && second === 0xff ? "utf-16be" : "utf-8";
}

/** The beginning of a text file. Undefined for one that is too large to be read at all. */
export async function readTextPreview(file: Blob): Promise<TextPreview | undefined> {
  if (file.size > LARGEST_BYTES) return undefined;
  const isCut = file.size > PREVIEW_BYTES;
  const bytes = new Uint8Array(await file.slice(0, PREVIEW_BYTES).arrayBuffer());
  // As a stream, the decoder holds back a letter that the cut has split.
  return { text: new TextDecoder(encodingOf(bytes)).decode(bytes, { stream: isCut }), isCut };
}
