/*
 * Explains what deleting the account means and leads to the PIN screen, but deletes nothing
 * itself. The path runs from the foot button to the dialog, from there to a second question, and
 * then through the checks for a call and a connection. Only when all of these pass does it
 * navigate on, with a flag that says what the PIN is for.
 */
import { useState } from "react";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { navigationEmit, Screens } from "@/core/navigation";
import { requireSocketConnection } from "@/core/server/connection";
import { callState } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { Dialog } from "@/ui/kit/layers/Dialog";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useLeave } from "@/ui/shell/navigation/place";
import styles from "./TerminateAccount.module.css";

/**
 * The keys serve as React keys too, so none may appear twice.
 */
const CONSEQUENCES: readonly TextKey[] = [
  "TERMINATE_FOUR",
  "TERMINATE_FIVE",
  "TERMINATE_SIX",
  "TERMINATE_SEVEN",
  "TERMINATE_EIGHT",
  "TERMINATE_NINE",
  "TERMINATE_TEN",
];

/**
 * Under the decoy PIN nothing goes out: somebody who knows only that PIN could try out the real one
 * here.
 */
function isOffline(): boolean {
  // Outside concealment the real connection decides. `requireSocketConnection` answers whether
  // there is one, hence the negation.
  if (!isConcealing()) return !requireSocketConnection();
  // Gives the lack of a connection as the reason, whatever the real state, so the refusal doesn't
  // reveal that a decoy PIN is in use.
  alertService.show(translateText("REQUIRES_INTERNET_CONNECTION"));
  return true;
}

function goOnToPin(): void {
  const { answerdCall, isRequestingCall } = callState.get();
  // Calls are looked at first, so during one the person gets this message alone and the connection
  // isn't checked. An answered call and one being requested both stop the way to the PIN.
  if (answerdCall || isRequestingCall) {
    alertService.show(translateText("CANNOT_DELETE_ACCOUNT"));
  } else if (!isOffline()) {
    // Goes along to the PIN screen, which is told by it that this PIN is meant for deleting the
    // account.
    const params = { isDeletingAccount: true };
    navigationEmit({ type: "navigate", routeName: Screens.verifyPin, params });
  }
}

/** Says what deleting the account means, and asks twice before the PIN does the rest. */
export function TerminateAccount() {
  const leave = useLeave();
  const [isAsking, setAsking] = useState(false);
  const close = () => setAsking(false);

  // The second of the two questions, asked while the dialog is still open beneath it.
  async function confirm(): Promise<void> {
    const isSure = await alertService.ask({
      title: "Yarvo",
      message: translateText("TERMINATE_FIFTEEN"),
      confirmText: translateText("CONFIRM"),
      style: "destructive",
    });
    // Declining returns to the dialog, which is still open because `close` comes later.
    if (!isSure) return;
    // Closes the dialog before the checks, so that neither an alert nor the PIN screen appears
    // with it still open.
    close();
    goOnToPin();
  }

  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={leave} />
      <ScrollArea tabIndex={0} className={styles.page}>
        <Engraving icon="ProfilePlace" />
        <h1>{translateText("TERMINATE_ONE")}</h1>
        <p>{translateText("TERMINATE_TWO")}</p>
        <h2>{translateText("TERMINATE_THREE")}</h2>
        <ul>
          {CONSEQUENCES.map((consequence) => (
            <li key={consequence}>
              <Icon name="check" size={20} />
              {translateText(consequence)}
            </li>
          ))}
        </ul>
        <p>{translateText("TERMINATE_ELEVEN")}</p>
      </ScrollArea>
      <div className={styles.foot}>
        <AppButton onClick={leave}>{translateText("TERMINATE_TWELVE")}</AppButton>
        <TextButton className={styles.delete} onClick={() => setAsking(true)}>
          {translateText("TERMINATE_THIRTEEN")}
        </TextButton>
      </div>
      <Dialog
        open={isAsking}
        insistent
        label={translateText("TERMINATE_FOURTEEN")}
        title={translateText("TERMINATE_FOURTEEN")}
        message={translateText("TERMINATE_FIFTEEN")}
        onClose={close}
        buttons={
          <>
            <AppButton variant="soft" onClick={close}>
              {translateText("CANCEL")}
            </AppButton>
            <AppButton variant="danger" onClick={() => void confirm()}>
              {translateText("TERMINATE_THIRTEEN")}
            </AppButton>
          </>
        }
      >
        <p className="secondary">{translateText("TERMINATE_SIXTEEN")}</p>
      </Dialog>
    </Screen>
  );
}
