/*
 * Asks the person to update and sends them to the store. Where that doesn't work out, `update`
 * puts the update off and leads back into the app, by a way that depends on the PIN cover and on
 * whether somebody is signed in.
 */
import { InfoPage } from "@/account/widgets/InfoPage";
import { currentUserNumber } from "@/core/account";
import { isCoverShown, isPinOwed } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { leadOn } from "@/services/security/leadOn";
import { putOffUpdate } from "@/services/server/updates";
import { redirectToStore } from "@/services/session/restart";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Wordmark } from "@/ui/kit/marks/Brand";
import { Engraving } from "@/ui/kit/marks/Engraving";

async function update(): Promise<void> {
  if (await redirectToStore()) return;
  putOffUpdate();
  // It leads on by itself, once the PIN is typed.
  if (isCoverShown("showedPinModal")) return;
  // With an account and no PIN owed, the app can go straight on. Otherwise the navigation is reset
  // to the initializing screen, which keeps an owed PIN from being skipped here.
  if (currentUserNumber() && !isPinOwed()) await leadOn(corvelService.get());
  else navigationEmit({ type: "reset", routeName: Screens.intializing });
}

/** The only screen of a version that the server no longer serves. */
export function UpdateScreen() {
  return (
    <InfoPage foot={<Wordmark />}>
      <Engraving icon="sync" />
      <h1>{translateText("APP_UPDATE_REQUIRED")}</h1>
      <p>{translateText("UPDATE_SCREEN_TEXT_1")}</p>
      <p>{translateText("UPDATE_SCREEN_TEXT_2")}</p>
      <AppButton onClick={() => inBackground("Updating", update())}>
        {translateText("UPDATE_NOW")}
      </AppButton>
    </InfoPage>
  );
}
