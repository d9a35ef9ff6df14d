/*
 * Presents the account's number and offers to share it, to read more about it or to finish. The
 * number comes from `globalState`, while the way on comes with the route: the Done button resets
 * the navigation to the permissions page or to the messages. As long as the page is up, the
 * system's bar has the colour in which the page's gradient ends.
 */
import { useEffect } from "react";
import { globalState } from "@/core/globalState";
import { askModal } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import type { PermissionName } from "@/device";
import { setNavigationBarColorForAndroid } from "@/services/device/surface";
import { createShareUrl } from "@/services/links/sharing";
import { addScreenLogToServer } from "@/services/server/activity";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Logo, TradeMarkComponent, TradeMarkedQuon } from "@/ui/kit/marks/Brand";
import { Sentence } from "@/ui/kit/Sentence";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { InfoPage } from "../widgets/InfoPage";
import { TextComponent } from "./TextComponent";

interface PermissionData {
  permissionNeeded: boolean;
  /**
   * Used only if `permissionNeeded` is true; otherwise the list is ignored.
   */
  permissionsToTake: readonly PermissionName[];
}

declare module "@/core/navigation" {
  interface RouteParams {
    /**
     * Without this data the Done button does nothing, as the page wouldn't know where to go.
     */
    RegisteredQuon: { permissionDataToQuon?: PermissionData } | undefined;
  }
}

/** The colour in which the page's ground ends, and which the system's bar takes up. */
const GROUND_END = { dark: "#000839", light: "#E2E6FF" };

/**
 * Both ways out are a `reset` and not a `navigate`, so that this page isn't left behind to come
 * back to.
 */
function onQuonDone({ permissionNeeded, permissionsToTake }: PermissionData): void {
  navigationEmit(
    permissionNeeded
      ? { type: "reset", routeName: Screens.androidPermissions, params: { permissionsToTake } }
      : { type: "reset", routeName: Screens.messages },
  );
}

/**
 * "callback" names the prop by which the modal reports that it is done; `WhatIsYarvoNumber` calls
 * it from its back button. It brings no answer, so the result is dropped.
 */
const learnMore = () => void askModal("WhatIsYarvoNumber", "callback", {});

export function RegisteredQuon({ params }: ScreenProps<"RegisteredQuon">) {
  const next = params?.permissionDataToQuon;
  const groundEnd = GROUND_END[globalState.theme];
  // `void` keeps the promise from being returned, since React would take a returned value for the
  // clean-up function.
  useEffect(() => void addScreenLogToServer("QUON_SCREEN"), []);
  // If the colour changes, the clean-up runs before the new one is set. On leaving, the call
  // without a colour gives the bar back.
  useEffect(() => {
    setNavigationBarColorForAndroid(groundEnd);
    return () => setNavigationBarColorForAndroid();
  }, [groundEnd]);

  const header = (
    <SettingHeaderComponent hideBorder>
      <TextButton data-testid="registerHeader_Text_1" onClick={() => next && onQuonDone(next)}>
        {translateText("DONE")}
      </TextButton>
    </SettingHeaderComponent>
  );
  return (
    <InfoPage
      header={header}
      style={{ background: `linear-gradient(var(--ground), ${groundEnd})` }}
    >
      <Logo />
      <h1>
        <TradeMarkedQuon text={translateText("YOUR_QUON")} />
      </h1>
      <TextComponent selectedNumber={globalState.currentUser} />
      <p>
        <Sentence text="THE_QUON" parts={[<TradeMarkComponent key="mark" />]} />
      </p>
      <TextButton data-testid="registerNumber_Text_5" onClick={learnMore}>
        {translateText("LEARN_MORE_ABOUT_QUONS")}
      </TextButton>
      <AppButton iconName="Share-01" onClick={() => void createShareUrl()}>
        <span data-testid="subHeaderComponent_Text_3">
          <TradeMarkedQuon text={translateText("SHARE_QUON_NOW")} />
        </span>
      </AppButton>
      <p>
        <Sentence text="SHARE_YOUR_QUON" parts={[<TradeMarkComponent key="mark" />]} />
      </p>
    </InfoPage>
  );
}
