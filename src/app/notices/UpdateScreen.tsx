import { InfoPage } from "@/account/widgets/InfoPage";
import { translateText } from "@/core/texts";
import { redirectToStore } from "@/services/session/restart";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Wordmark } from "@/ui/kit/marks/Brand";
import { Engraving } from "@/ui/kit/marks/Engraving";

/** The only screen of a version that the server no longer serves. */
export function UpdateScreen() {
  return (
    <InfoPage foot={<Wordmark />}>
      <Engraving icon="sync" />
      <h1>{translateText("APP_UPDATE_REQUIRED")}</h1>
      <p>{translateText("UPDATE_SCREEN_TEXT_1")}</p>
      <p>{translateText("UPDATE_SCREEN_TEXT_2")}</p>
      <AppButton onClick={redirectToStore}>{translateText("UPDATE_NOW")}</AppButton>
    </InfoPage>
  );
}
