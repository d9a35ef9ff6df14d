/** An album travels as one file: each picture behind its length in four bytes. */
import { TransferError } from "@/device/transfer/types";

const LENGTH_BYTES = 4;
/** Far more than a picker hands over. A sender must not make this phone write files without end. */
export const MOST_PICTURES = 100;

export function packAlbum(pictures: readonly Blob[]): Blob {
  if (pictures.length > MOST_PICTURES) throw new Error("The album has too many pictures");
  return new Blob(
    pictures.flatMap((picture) => {
      const length = new DataView(new ArrayBuffer(LENGTH_BYTES));
      length.setUint32(0, picture.size);
      return [length, picture];
    }),
  );
}

export async function unpackAlbum(album: Blob): Promise<Blob[]> {
  const pictures: Blob[] = [];
  for (let at = 0; at < album.size || pictures.length === 0; ) {
    const start = at + LENGTH_BYTES;
    if (start > album.size || pictures.length === MOST_PICTURES) {
      throw new TransferError("unreadable");
    }
    at = start + new DataView(await album.slice(at, start).arrayBuffer()).getUint32(0);
    if (at > album.size) throw new TransferError("unreadable");
    pictures.push(album.slice(start, at));
  }
  return pictures;
}
