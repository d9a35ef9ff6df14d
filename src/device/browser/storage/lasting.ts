import type { LastingStorage } from "../../types";
import { keepReserve } from "./reserve";

/** Only Safari's engine has this property; it is false in a tab. */
const isSafariTab = () => "standalone" in navigator && navigator.standalone === false;

export const lastingStorage: LastingStorage = {
  // Not every browser takes the request.
  request: async () => (await navigator.storage.persist?.()) ?? false,
  isInstalled: () => matchMedia("(display-mode: standalone)").matches,
  placeToInstall() {
    if (!isSafariTab()) return undefined;
    // An iPad calls itself a Mac, so only its touch screen tells them apart.
    return navigator.maxTouchPoints > 0 ? "homeScreen" : "dock";
  },
  // On a full disk browsers name all kinds of errors.
  keepRoom: () => keepReserve().catch(() => {}),
};
