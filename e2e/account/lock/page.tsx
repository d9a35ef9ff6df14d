/*
 * Draws the PIN lock over a button and a text field, which is enough to see what it covers.
 * Wiring, theme and the first lock check come before the render, and the check is made again when
 * the app goes to the background.
 */
import "@/assets/styles/index.css";
import { createRoot } from "react-dom/client";
import { PinLock } from "@/account/lock/PinLock";
import { wireRooms } from "@/app/wiring";
import { globalState } from "@/core/globalState";
import { applyTheme } from "@/core/theme/applyTheme";
import { device } from "@/device";
import { checkSixDigit } from "@/services/lock/lock";
import { AlertHost } from "@/ui/kit/hosts/AlertHost";
import { AppWindow } from "@/ui/kit/layers/AppWindow";

export function drawLockedPage(): void {
  wireRooms();
  applyTheme(globalState.theme);
  checkSixDigit();
  device.appState.onChange((state) => state === "background" && checkSixDigit());
  createRoot(document.querySelector("#root") ?? document.body).render(
    <AppWindow>
      <button type="button">A private chat</button>
      <input aria-label="Message" />
      <PinLock />
      <AlertHost />
    </AppWindow>,
  );
}
