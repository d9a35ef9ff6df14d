import { installDevice } from "@/device";
import { openBrowserDevice } from "@/device/browser";

/** Draws every widget into `#root`, in the browser's colour scheme. Nothing in the app imports it. */
export async function openGallery(): Promise<void> {
  installDevice(await openBrowserDevice());
  const { drawGallery } = await import("./Gallery");
  drawGallery();
}
