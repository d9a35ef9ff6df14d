import { useState } from "react";
import { getLastBackupKeyError } from "@/backup/keys/requests";
import { recoverWithPhrase } from "@/backup/keys/service";
import { fetchBackupKeys } from "@/backup/keys/storedBlobs";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { useBusy } from "@/ui/kit/useBusy";
import { useUnsaved } from "@/ui/shell/navigation/useUnsaved";
import { showBackupApiError } from "../errors";
import { isWholePhrase, PhraseInput } from "./PhraseInput";
import { PhrasePage } from "./PhrasePage";

export const ATTEMPTS = 3;

interface PhraseEntryProps {
  onBack?: () => void;
  /** The key is open and stored on this phone. */
  onOpened(account: string): unknown;
  /** Resolves once the person may try again. */
  onExhausted(account: string): unknown;
}

/** Where the PIN doesn't open the account's stored key, the recovery phrase does. */
export function PhraseEntry({ onBack, onOpened, onExhausted }: PhraseEntryProps) {
  const [typed, setTyped] = useState("");
  const [isBusy, whileBusy] = useBusy();
  const [failures, setFailures] = useState(0);
  const goBack = useUnsaved({ isChanged: typed !== "", asks: !isBusy, leave: onBack });

  async function recover(): Promise<unknown> {
    const account = currentUserNumber();
    // A dead line is no wrong phrase, and mustn't end in the offer to give the backup up.
    if ((await fetchBackupKeys(account)) === undefined) {
      return showBackupApiError(getLastBackupKeyError());
    }
    if (await recoverWithPhrase(account, typed)) return onOpened(account);
    const failed = failures + 1;
    if (failed < ATTEMPTS) {
      setFailures(failed);
      const title = translateText("BACKUP_PHRASE_RECOVER_TITLE");
      const text = translateText("BACKUP_PHRASE_RECOVER_RETRY", ATTEMPTS - failed);
      return alertService.show(text, { title });
    }
    setFailures(0);
    return onExhausted(account);
  }

  return (
    <PhrasePage
      header="BACKUP_PHRASE_RECOVER_TITLE"
      subtitle="BACKUP_PHRASE_RECOVER_SUBTITLE"
      button={isBusy ? "BACKUP_PHRASE_RECOVERING" : "BACKUP_PHRASE_RECOVER_BUTTON"}
      canGoOn={isWholePhrase(typed)}
      isBusy={isBusy}
      onBack={goBack}
      onContinue={() => inBackground("Opening a backup", whileBusy(recover))}
    >
      <PhraseInput value={typed} onChange={setTyped} editable={!isBusy} />
    </PhrasePage>
  );
}
