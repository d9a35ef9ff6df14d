import { useState } from "react";
import { canRecoverPin } from "@/account/lock/recoverPin";
import { BehindPin } from "@/account/ownerHere/BehindPin";
import { normalisePhrase } from "@/backup/keys/phrase";
import { getLastBackupKeyError, isRateLimited } from "@/backup/keys/requests";
import { completePhraseSetup } from "@/backup/keys/service";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { navigationEmit } from "@/core/navigation";
import { type TextKey, translateText } from "@/core/texts";
import { useBusy } from "@/ui/kit/useBusy";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useUnsaved } from "@/ui/shell/navigation/useUnsaved";
import { showBackupApiError } from "../errors";
import { switchOnAfterPhrase } from "../setUp";
import { isWholePhrase, PhraseInput } from "./PhraseInput";
import { PhrasePage } from "./PhrasePage";

const tell = (text: TextKey) =>
  alertService.show(translateText(text), { title: translateText("BACKUP_RECOVERY_PHRASE") });

/** The words open no account, so whoever has only them is led on to what does. */
async function tellSetUpDone(): Promise<void> {
  if (canRecoverPin()) return tell("BACKUP_PHRASE_SETUP_DONE");
  const question = {
    title: translateText("BACKUP_PHRASE_SETUP_DONE"),
    message: translateText("BACKUP_PHRASE_NOT_ACCOUNT"),
    confirmText: translateText("SETUP_NOW"),
    cancelText: translateText("NOT_NOW"),
  };
  if (!(await alertService.ask(question))) return;
  const params = { isFromSettings: true };
  navigationEmit({ type: "navigate", routeName: "accountRecovery", params });
}

/** Whoever can type the phrase has kept it: now the key is wrapped under it, and backup goes on. */
function PhraseCheck({ params }: ScreenProps<"VerifyBackupPhraseScreen">) {
  const leave = useLeave();
  const { phrase, settings, callBack } = params;
  const [typed, setTyped] = useState("");
  const [isBusy, whileBusy] = useBusy();
  const goBack = useUnsaved({ isChanged: typed !== "", asks: !isBusy, leave });

  async function confirm(): Promise<void> {
    const account = currentUserNumber();
    if (normalisePhrase(typed) !== normalisePhrase(phrase)) return tell("BACKUP_PHRASE_MISMATCH");
    if (!(await completePhraseSetup(account, phrase, settings))) {
      const error = getLastBackupKeyError();
      return isRateLimited(error) ? showBackupApiError(error) : tell("SOMETHING_WENT_WRONG");
    }
    // Backup may stay off all the same, which the page below then shows.
    await switchOnAfterPhrase(account, settings);
    // The page leaves by itself, not by the notice's button: on a page that stays, a second press
    // would make another key.
    leave?.();
    callBack?.();
    await tellSetUpDone();
  }

  return (
    <PhrasePage
      header="BACKUP_PHRASE_VERIFY_HEADER"
      title="BACKUP_PHRASE_VERIFY_TITLE"
      subtitle="BACKUP_PHRASE_VERIFY_SUBTITLE"
      warning="BACKUP_PHRASE_VERIFY_WARNING"
      button="BACKUP_PHRASE_VERIFY_BUTTON"
      canGoOn={isWholePhrase(typed)}
      isBusy={isBusy}
      onBack={goBack}
      onContinue={() => void whileBusy(confirm)}
    >
      <PhraseInput value={typed} onChange={setTyped} editable={!isBusy} />
    </PhrasePage>
  );
}

export function VerifyBackupPhrase(props: ScreenProps<"VerifyBackupPhraseScreen">) {
  return (
    <BehindPin>
      <PhraseCheck {...props} />
    </BehindPin>
  );
}
