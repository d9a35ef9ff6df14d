/**
 * A file travels as "<server>/files/<id>#<salt>" inside the encrypted message. The sender chooses
 * that text, so only id and salt are read from it: the file is always asked of our own server.
 */
import { globalState } from "@/core/globalState";
import { toHex } from "@/wire/bytes";

const ADDRESS = /^https?:\/\/[^#?]+\/files\/([0-9a-f]{1,64})(?:#([0-9a-f]{64}))?$/;

export interface Located {
  id: string;
  url: string;
  /** Empty for a companion app's file, which that app has encrypted. */
  salt: string;
}

export function locate(address: string): Located | undefined {
  const [, id, salt = ""] = ADDRESS.exec(address) ?? [];
  if (!id) return undefined;
  const server = globalState.apiUrls.fileUploader.replace(/\/api$/, "");
  return { id, url: `${server}/files/${id}`, salt };
}

export function newSalt(): string {
  return toHex(crypto.getRandomValues(new Uint8Array(32)));
}
