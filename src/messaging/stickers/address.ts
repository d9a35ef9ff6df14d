/**
 * A sticker's file lies at "<server>/art/<file>". A sender chooses that text, so only the file's name
 * is read from it: the file is always asked of our own server.
 */
import { globalState } from "@/core/globalState";

const ADDRESS = /^https?:\/\/[^/?#\s]+\/art\/([\w-]{1,100}\.[a-z]{1,8})$/;

export function fileNamedBy(address: string): string | undefined {
  return ADDRESS.exec(address)?.[1];
}

export function locateSticker(address: string): string | undefined {
  const file = fileNamedBy(address);
  const server = globalState.apiUrls.stickerApi.replace(/\/sticker\/api$/, "");
  return file && `${server}/art/${file}`;
}
