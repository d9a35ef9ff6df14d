/*
 * Shows the account's login ID, or takes a new one. Without an ID the page opens as an entry form;
 * with one it shows the ID beside an edit button, and the form then comes behind the PIN. What is
 * typed goes through `useLoginIdCheck`, and just the text that this has accepted can be sent by
 * `saveLoginId`. After that the set-up either ends or goes on to the password.
 */
import { useState } from "react";
import { alertService } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useBusy } from "@/ui/kit/useBusy";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { endLoginIdSetUp } from "../credentials/ChangePassword";
import styles from "../login/login.module.css";
import { EntryPage } from "../login/pages/EntryPage";
import { BehindPin } from "../ownerHere/BehindPin";
import { QuestionPicture } from "../widgets/QuestionPicture";
import { LoginIDField } from "./LoginIDField";
import ownStyles from "./loginId.module.css";
import { useLoginIdCheck } from "./loginIdCheck";
import { saveLoginId } from "./saveLoginId";

interface LoginIdParams {
  /** A success ends on the chat list, not on the settings. */
  isFromHome?: boolean;
  /** Called once the ID is saved. */
  callback?: () => void;
}

declare module "@/core/navigation" {
  interface RouteParams {
    RecoverLoginIDScreen: LoginIdParams | undefined;
  }
}

/** Gives the account a login ID, or another one. */
export function RecoverLoginIDScreen({ params = {} }: ScreenProps<"RecoverLoginIDScreen">) {
  const { isFromHome = false, callback } = params;
  // Read once, at the opening. A save stores the new ID in the same record, and `save` must still
  // know afterwards whether there was one before. A missing ID becomes "", which counts as none
  // throughout.
  const [present] = useState(() => corvelService.get().userLoginID ?? "");
  const [isEditing, setEditing] = useState(!present);
  const { check, onChange } = useLoginIdCheck();
  const [isBusy, whileBusy] = useBusy();
  const isStillHere = useStillHere();
  const leave = useLeave();

  async function save(): Promise<void> {
    // Sends the accepted text, which can differ from the typed one by the tidying done in
    // `useLoginIdCheck`. `saveLoginId` reports failures as a text instead of rejecting, so no
    // catch is needed, and after the alert the form is still there for another try.
    const problem = await whileBusy(() => saveLoginId(check.accepted));
    if (problem) return alertService.show(problem);
    // Runs even if the person has left the screen meanwhile, because the ID is saved all the same.
    // Only the navigation below depends on still being here.
    callback?.();
    if (!isStillHere()) return;
    // `isPsdChange` is read afresh, after the save, unlike `present`. Someone who had
    // `quiet.otter` and changes it ends here; someone with no former ID and `isPsdChange` unset
    // goes on to `changePassword`.
    if (present || corvelService.get().isPsdChange) return endLoginIdSetUp(isFromHome, 1);
    navigationEmit({
      type: "navigate",
      routeName: Screens.changePassword,
      params: { fromHome: isFromHome, fromLoginIDScreen: true },
    });
  }

  const introduction = (
    <>
      <QuestionPicture icon="LoginID" />
      <h1>{translateText(present ? "LOGIN_ID" : "CHOOSE_A_LOGIN_ID")}</h1>
      <p className={styles.explanation}>
        {translateText("USED_FOR_ACCOUNT_RECEOVERY")} {translateText("NOT_SCREEN_NAME")}{" "}
        {translateText("LOGIN_ID_PRIVATE")}
      </p>
    </>
  );
  // Each change in the field empties `check.accepted`, so the button waits for a new verdict.
  // While saving, the field is read-only, which keeps the text on screen the same as the one being
  // sent.
  const page = (
    <Screen>
      <SettingHeaderComponent hideBorder showText onBack={leave} />
      {isEditing ? (
        <EntryPage
          isComplete={check.accepted !== ""}
          isBusy={isBusy}
          button={present ? "SET" : "DONE"}
          onContinue={() => void save()}
        >
          {introduction}
          <div className={styles.entry}>
            <LoginIDField
              check={check}
              defaultAccessID={present}
              readOnly={isBusy}
              onChange={onChange}
            />
          </div>
        </EntryPage>
      ) : (
        <ScrollArea className={styles.page}>
          {introduction}
          <div className={classNames(styles.entry, ownStyles.chosen)}>
            <span className="grow selectable">{present}</span>
            <IconButton
              name="edit"
              label={translateText("EDIT_LOGIN_ID")}
              onClick={() => setEditing(true)}
            />
          </div>
        </ScrollArea>
      )}
    </Screen>
  );
  // Whoever knows nothing but the former one would sign in to the account of its next owner.
  return present && isEditing ? <BehindPin>{page}</BehindPin> : page;
}
