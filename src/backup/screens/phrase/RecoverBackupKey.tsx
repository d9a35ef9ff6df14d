import { saveBackupSettings } from "@/backup/keys/serverSettings";
import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { switchOnAfterPhrase } from "../setUp";
import { ATTEMPTS, PhraseEntry } from "./PhraseEntry";

/** On the way to switching backup on. Whoever has lost the phrase may begin with a new one. */
export function RecoverBackupKey({ params }: ScreenProps<"RecoverBackupKeyScreen">) {
  const leave = useLeave();
  const isStillHere = useStillHere();
  const settings = params?.settings;

  async function goOn(account: string): Promise<void> {
    if (await switchOnAfterPhrase(account, settings)) {
      const vemmoEnabled = settings?.destination === "vemmo";
      const saving = saveBackupSettings({ isEnabled: true, vemmoEnabled }, account);
      inBackground("Saying that backup is on", saving);
    }
    leave?.();
    alertService.show(translateText("BACKUP_PHRASE_RECOVER_DONE"), {
      title: translateText("BACKUP_RECOVERY_PHRASE"),
    });
  }

  /** The stored keys stay until new ones take their place: whoever turns back may still find his phrase. */
  async function offerReset(): Promise<void> {
    const question = {
      title: translateText("BACKUP_PHRASE_RECOVER_RESET_TITLE"),
      message: translateText("BACKUP_PHRASE_RECOVER_EXHAUSTED", ATTEMPTS),
      confirmText: translateText("BACKUP_PHRASE_RESET"),
      style: "destructive",
    } as const;
    if (!(await alertService.ask(question))) return leave?.();
    // The next page would take the place of whatever is in front by now.
    if (!isStillHere()) return;
    navigationEmit({
      type: "replace",
      routeName: "CreateBackupPhraseScreen",
      params: { settings },
    });
  }

  return <PhraseEntry onBack={leave} onOpened={goOn} onExhausted={offerReset} />;
}
