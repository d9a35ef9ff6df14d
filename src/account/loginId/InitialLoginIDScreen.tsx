/*
 * Shows one invitation to choose a login ID in two places, as a full screen and as a sheet. The
 * screen's main button opens the set-up itself, while its second button and the sheet's button
 * just leave. The drawing and the texts are shared, so a change to them shows in both.
 */
import type { PropsOfModal } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Logo } from "@/ui/kit/marks/Brand";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useLeave } from "@/ui/shell/navigation/place";
import { HeadingText } from "../widgets/HeadingText";
import { InfoPage } from "../widgets/InfoPage";
import styles from "./loginId.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    SetupLoginIDModal: { callBack(): void };
  }
}

/**
 * `isFromHome` goes along to `RecoverLoginIDScreen`, where it defaults to false, and from there to
 * the steps that end the set-up.
 */
const openSetUp = () =>
  navigationEmit({
    type: "navigate",
    routeName: Screens.RecoverLoginIDScreen,
    params: { isFromHome: true },
  });

function Invitation() {
  return (
    <>
      <Engraving icon="LoginID" />
      <HeadingText
        centerAlign
        title={translateText("SET_UP_LOGIN_ID")}
        detail={translateText("RECOVER_SCREEN_TEXT1")}
        textString2={translateText("LOGINID_NOT_SCREEN_NAME")}
      />
    </>
  );
}

/** Invites to choose a login ID. */
export function InitialLoginIDScreen() {
  // `useLeave()` runs during rendering, as a hook must, and what it returns handles the click. It
  // can't move into the handler.
  return (
    <InfoPage>
      <Logo className={styles.logo} />
      <Invitation />
      <AppButton onClick={openSetUp}>{translateText("CREATE_LOGIN_ID")}</AppButton>
      <TextButton onClick={useLeave()}>{translateText("SETUP_LATER_SETTINGS")}</TextButton>
    </InfoPage>
  );
}

/** The invitation on a sheet. What follows is up to the sheet's opener. */
export function SetupLoginIDModal(_: PropsOfModal<"SetupLoginIDModal">) {
  return (
    <div className={styles.sheet}>
      <Invitation />
      <AppButton onClick={useLeave()}>{translateText("SETUP_NOW")}</AppButton>
    </div>
  );
}
