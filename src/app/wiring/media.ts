/*
 * Installs the loaders of the media and sticker engines, each importing its own module only when
 * it runs.
 */
import { mediaEngine, stickerEngine } from "@/messaging/engines";

export function wireMedia(): void {
  mediaEngine.install(async () => (await import("@/messaging/media/engine")).engine);
  stickerEngine.install(async () => (await import("@/messaging/stickers/engine")).engine);
}
