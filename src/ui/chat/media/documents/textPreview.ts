const PREVIEW_BYTES = 51_200;
/** Past that, nothing of a text is shown. */
export const LARGEST_BYTES = 5_242_880;

export interface TextPreview {
  text: string;
  isCut: boolean;
}

/** Some editors write UTF-16, and then say so in the first two bytes. */
function encodingOf([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xfe) return "utf-16le";
  return first === 0xfe && second === 0xff ? "utf-16be" : "utf-8";
}

const BEYOND_ASCII = /[^\p{ASCII}\ufffd]/u;

function decode(bytes: Uint8Array, isCut: boolean): string {
  // As a stream, the decoder holds back a letter that the cut has split.
  const readAs = (encoding: string) => new TextDecoder(encoding).decode(bytes, { stream: isCut });
  const text = readAs(encodingOf(bytes));
  // Office programs on Windows save a table with one byte for each letter, so no "ü" of it is readable.
  const isOneByte = text.includes("\ufffd") && !BEYOND_ASCII.test(text);
  return isOneByte ? readAs("windows-1252") : text;
}

/** The beginning of a text file. Undefined for one that is too large to be read at all. */
export async function readTextPreview(file: Blob): Promise<TextPreview | undefined> {
  if (file.size > LARGEST_BYTES) return undefined;
  const isCut = file.size > PREVIEW_BYTES;
  const bytes = new Uint8Array(await file.slice(0, PREVIEW_BYTES).arrayBuffer());
  return { text: decode(bytes, isCut), isCut };
}
