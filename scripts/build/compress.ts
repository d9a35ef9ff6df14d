import { readFile, writeFile } from "node:fs/promises";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";

const PACKED_ALREADY = /\.(png|jpe?g|webp|gif|mp3|mp4|m4a|woff2)$/;
/** The last steps of quality win a tenth and take thirty times as long. */
const QUICK_QUALITY = 7;

/** Writes `<file>.br` and `<file>.gz`, from which the server picks what a browser takes. */
export async function precompress(file: string, { isUrgent }: { isUrgent: boolean }) {
  if (PACKED_ALREADY.test(file)) return;
  const content = await readFile(file);
  const quality = isUrgent ? constants.BROTLI_MAX_QUALITY : QUICK_QUALITY;
  const [br, gz] = await Promise.all([
    promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: quality } }),
    promisify(gzip)(content, { level: constants.Z_BEST_COMPRESSION }),
  ]);
  for (const [ending, packed] of Object.entries({ br, gz })) {
    if (packed.length < content.length) await writeFile(`${file}.${ending}`, packed);
  }
}
