/*
 * Holds the overlays that lie over the screens, and starts what runs behind them. The start goes
 * from the texts and the wiring to the ports and the listeners; startRun comes last, so whatever
 * it calls finds those in place. It isn't awaited, so the caller goes on while the run is still
 * starting.
 */
import { isSureToLeave } from "@/account/dialogs/askToLeave";
import { PassCodeSecurityComponent } from "@/account/overlays/PassCodeSecurityComponent";
import { StealthWipeoutOverlay } from "@/account/overlays/StealthWipeoutOverlay";
import { TouchIDSecurityComponent } from "@/account/overlays/TouchIDSecurityComponent";
import { english } from "@/assets/locales";
import { RestoreGate } from "@/backup/screens/restore/RestoreGate";
import { CallingComponents } from "@/calls/screens/CallingComponents";
import { inBackground } from "@/core/debugLog";
import { addEnglish } from "@/core/texts";
import { provideServicePorts } from "@/services/ports";
import { hasLayersUnderLock } from "@/ui/kit/layers/layerStack";
import { BannerHost } from "@/ui/shell/banner/BannerHost";
import { cutBannerOff } from "@/ui/shell/banner/banners";
import { showSplash } from "./boot/splash";
import { revealApp } from "./firstScreen";
import { countUse } from "./lifecycle/countUse";
import { listenForInvitations } from "./openers/inviteLinks";
import { startRun } from "./startup/startRun";
import { wireRooms } from "./wiring";

/** What is mounted over the screens for the rest of the run, beside the PIN lock. */
export const overlays = (
  <>
    <CallingComponents />
    <PassCodeSecurityComponent />
    <RestoreGate />
    <StealthWipeoutOverlay />
    <TouchIDSecurityComponent />
    <BannerHost />
  </>
);

export function startEngines(): void {
  addEnglish(english);
  wireRooms();
  // `hideSplash` is revealApp and not the splash's own function: revealApp respects a hold on the
  // splash, and lets firstScreenShown resolve after it.
  provideServicePorts({
    ...{ hideBanner: cutBannerOff, showSplash, hideSplash: revealApp },
    hasLayersUnderLock,
    isSureToLeave,
  });
  listenForInvitations();
  countUse();
  inBackground("Starting up", startRun());
}
