/*
 * Lists the three ways back into an account, each as a row that opens the page where it is set up.
 * The rows take their marks from the signed-in person's record, where saveMeans.ts sets them once
 * the server has accepted something. While the app is concealing, no row admits to being set up.
 */
import { useIsConcealing } from "@/core/appLock";
import { useOwnRecord } from "@/core/corvel";
import { emitModalData } from "@/core/modals";
import { type NavigationRequest, navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useOwnerHere } from "../../ownerHere/BehindPin";
import { EmailRow, PhraseRow, QuestionsRow } from "../OptionRows";
import styles from "./setup.module.css";

/**
 * The parameters may be left out altogether, which counts as not coming from the settings. The
 * page then adds a line of text at its foot.
 */
declare module "@/core/navigation" {
  interface RouteParams {
    accountRecovery: { isFromSettings?: boolean } | undefined;
  }
}

/**
 * The modal doesn't close by itself: its callBack has to emit the same name again with false.
 */
const explain = () =>
  emitModalData("AccountRecoveryMain", true, {
    callBack: () => emitModalData("AccountRecoveryMain", false),
  });

/** The signed-in person's ways back into the account. */
export function AccountRecovery({ params }: ScreenProps<"accountRecovery">) {
  const user = useOwnRecord();
  const isConcealing = useIsConcealing();
  // Whoever sets up several ways is asked for the PIN once.
  useOwnerHere();
  // Builds what the three rows have in common. A flag that is missing from the record counts as
  // not added. Concealing hides the mark only, so the row can still be pressed and looks like one
  // that was never set up.
  const rowFor = (isAdded: unknown, request: NavigationRequest) => ({
    showAdded: Boolean(isAdded) && !isConcealing,
    onClick: () => navigationEmit(request),
  });

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("SET_UP_ACCOUNT_RECOVERY")}
        onBack={useLeave()}
      />
      <ScrollArea>
        <div className={styles.introduction}>
          <h2>{translateText("RECOVERY_OPTIONS")}</h2>
          <p>
            {translateText("RECOVERY_REQUIRED_TEXT")}{" "}
            <TextButton onClick={explain}>
              {translateText("LEARN_MORE")} <span aria-hidden>›</span>
            </TextButton>
          </p>
        </div>
        <Block>
          <QuestionsRow
            {...rowFor(user.isRecoverySQAdded, {
              type: "navigate",
              routeName: Screens.securityQuestions,
            })}
          />
          <PhraseRow
            {...rowFor(user.isRecoveryPPAdded, {
              type: "navigate",
              routeName: Screens.privatePhrase,
              params: { isForVerification: false },
            })}
          />
          <EmailRow
            {...rowFor(user.isRecoveryEmailAdded, {
              type: "navigate",
              routeName: Screens.email,
              params: { isForVerification: false },
            })}
          />
        </Block>
        <div className={styles.foot}>
          {!params?.isFromSettings && <p>{translateText("MAY_BE_IN_SETTINGS")}</p>}
          <p>{translateText("CAUTION")}</p>
        </div>
      </ScrollArea>
    </Screen>
  );
}
