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
import { EmailRow, PhraseRow, QuestionsRow } from "../OptionRows";
import styles from "./setup.module.css";

declare module "@/core/navigation" {
  interface RouteParams {
    accountRecovery: { isFromSettings?: boolean } | undefined;
  }
}

const explain = () =>
  emitModalData("AccountRecoveryMain", true, {
    callBack: () => emitModalData("AccountRecoveryMain", false),
  });

/** What is set up already is changed only by whoever knows the PIN. */
function openSetUp(isSet: boolean, request: NavigationRequest): void {
  if (!isSet) navigationEmit(request);
  else
    navigationEmit({
      type: "navigate",
      routeName: Screens.verifyPin,
      params: {
        isLocalPinVerification: true,
        localPinVerificationCallback: ({ status }) => status === "ok" && navigationEmit(request),
      },
    });
}

/** The signed-in person's ways back into the account. */
export function AccountRecovery({ params }: ScreenProps<"accountRecovery">) {
  const user = useOwnRecord();
  // Whoever came in by the decoy PIN could otherwise try out the real one.
  const isConcealing = useIsConcealing();
  const rowFor = (isAdded: unknown, request: NavigationRequest) => {
    const isSet = Boolean(isAdded) && !isConcealing;
    return { showAdded: isSet, onClick: () => openSetUp(isSet, request) };
  };
  const hasEmail = Boolean(user.isRecoveryEmailAdded) && !isConcealing;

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
              // The email page takes only itself away, so the PIN page mustn't lie below.
              type: hasEmail ? "replace" : "navigate",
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
