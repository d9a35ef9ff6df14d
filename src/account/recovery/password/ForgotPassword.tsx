import { useState } from "react";
import { currentUserNumber } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { ChooseOption, EmailOption } from "./ChooseOption";
import { EnterNumber, type RecoveryOptions } from "./EnterNumber";
import { NewPassword } from "./NewPassword";
import { SelectRecoveryOption } from "./SelectRecoveryOption";

interface ForgotPasswordParams {
  /** The page shown first: the choice (0) unless the number (2) is asked for at once. */
  initialSwiperIndex?: 0 | 2;
  /**
   * Goes on with the new password, which is missing once the app was left: nobody goes on with another's. Without this, the
   * sign-in begins anew.
   */
  onPasswordChangeSuccess?: (userNumber: string, newPassword?: string) => void;
  /** The account in question, where that is known. */
  defaultQuon?: string;
  /** Takes the screen below along when the password is changed. */
  fromSettingScreen?: boolean;
}

declare module "@/core/navigation" {
  interface RouteParams {
    forgotPassword: ForgotPasswordParams | undefined;
  }
}

type Page =
  | { name: "choice" | "forgottenNumber" | "number"; typed?: string }
  | { name: "proofs"; options: RecoveryOptions }
  | { name: "newPassword"; options: RecoveryOptions; token: string };

/** Undefined where the way back leads out of the screen. */
function pageBefore(page: Page, first: Page["name"]): Page | undefined {
  if (page.name === first) return undefined;
  if (page.name === "newPassword") return { name: "proofs", options: page.options };
  if (page.name === "proofs") return { name: "number", typed: page.options.number };
  return { name: "choice" };
}

export function ForgotPassword({ params = {} }: ScreenProps<"forgotPassword">) {
  const { defaultQuon, onPasswordChangeSuccess } = params;
  const first = params.initialSwiperIndex === 2 ? "number" : "choice";
  const [page, setPage] = useState<Page>({ name: first });
  const leave = useLeave();
  const isStillHere = useStillHere();

  function goBack(): true {
    const before = pageBefore(page, first);
    if (before) setPage(before);
    else leave?.();
    return true;
  }
  useBackHandler(goBack);

  const announce = () => plainAlerts.show(translateText("PASSWORD_UPDATED_SUCCESSFULLY"));

  function announceAndLeave(): void {
    announce();
    if (!isStillHere()) return;
    if (defaultQuon) navigationEmit({ type: "pop", params: params.fromSettingScreen ? 2 : 1 });
    else if (globalState.isSwitchingAccount || currentUserNumber()) leave?.();
    else navigationEmit({ type: "reset", routeName: Screens.loginNumberScreen });
  }

  function finish(userNumber: string, newPassword?: string): void {
    if (onPasswordChangeSuccess) {
      // This page leaves first: whatever the sign-in has to ask is asked on its own page.
      leave?.();
      if (!newPassword) announce();
      onPasswordChangeSuccess(userNumber, newPassword);
    } else announceAndLeave();
  }

  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={goBack} />
      {page.name === "choice" && (
        <ChooseOption
          onChoose={(forgotten) =>
            setPage({ name: forgotten === "number" ? "forgottenNumber" : "number" })
          }
        />
      )}
      {page.name === "forgottenNumber" && <EmailOption />}
      {page.name === "number" && (
        <EnterNumber
          defaultQuon={defaultQuon}
          typed={page.typed}
          onFound={(options) => setPage({ name: "proofs", options })}
        />
      )}
      {page.name === "proofs" && (
        <SelectRecoveryOption
          options={page.options}
          onProven={(token) => setPage({ name: "newPassword", options: page.options, token })}
        />
      )}
      {page.name === "newPassword" && (
        <NewPassword
          userNumber={page.options.number}
          token={page.token}
          onChanged={(password) => finish(page.options.number, password)}
          onExpired={() => setPage({ name: "proofs", options: page.options })}
        />
      )}
    </Screen>
  );
}
