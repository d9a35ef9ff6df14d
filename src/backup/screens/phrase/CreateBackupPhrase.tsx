/*
 * Draws a new recovery phrase, shows it behind the PIN and offers to copy or save it before
 * leading on to the page that checks it. CreateBackupPhrase owns the words through usePhrase and
 * passes them down to NewPhrase, which shows a spinner while the list is empty. Going on needs a
 * drawn phrase, no saving under way and a confirmed warning. The words then travel to the next
 * page as a route parameter, along with the settings and a callback that closes this page.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { BehindPin } from "@/account/ownerHere/BehindPin";
import { alertFailure } from "@/api/tellFailure";
import { generateRecoveryPhrase } from "@/backup/keys/phrase";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { tolerate } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { saveFileToVemmo } from "@/services/files/saving";
import { addresses } from "@/services/links/addresses";
import { sharePicture } from "@/services/links/sharing";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useBusy } from "@/ui/kit/useBusy";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { PhraseGrid } from "./PhraseGrid";
import { PhrasePage } from "./PhrasePage";
import styles from "./phrase.module.css";
import { drawPhrase } from "./phrasePicture";

const title = () => translateText("BACKUP_RECOVERY_PHRASE");

/** Drawn anew each time the page opens, and never stored: only the person keeps it. */
function usePhrase(onFailure: () => void): readonly string[] {
  // Empty means not drawn yet or failed; in both cases the continue button stays disabled.
  const [phrase, setPhrase] = useState<readonly string[]>([]);
  // An effect event sees the latest onFailure without being a dependency. As a dependency, a
  // callback made anew on each render would run the effect again and replace the words being
  // written down.
  const fail = useEffectEvent(() => {
    onFailure();
    alertService.show(translateText("BACKUP_PHRASE_FAILED"), { title: title() });
  });
  // Runs without dependencies, so a new render doesn't change the phrase.
  useEffect(() => {
    let isCurrent = true;
    async function draw(): Promise<void> {
      // The empty list is the fallback for a failed draw, which is why the length is checked below
      // instead of an error being caught.
      const words = await tolerate("Drawing a recovery phrase", generateRecoveryPhrase(), []);
      // Drawing may end after the page has gone; then no alert may appear and leave must not be
      // called for a page no longer there.
      if (!isCurrent) return;
      setPhrase(words);
      if (words.length === 0) fail();
    }
    void draw();
    return () => {
      isCurrent = false;
    };
  }, []);
  return phrase;
}

/**
 * The phrase comes in as a prop, as its state has to live above the PIN's page.
 */
type NewPhraseProps = ScreenProps<"CreateBackupPhraseScreen"> & { phrase: readonly string[] };

function NewPhrase({ params, phrase }: NewPhraseProps) {
  const leave = useLeave();
  const [isSaving, whileSaving] = useBusy();
  // Shared by the picture and the text file, which differ only in their ending.
  const name = `Yarvo_recovery_${currentUserNumber()}`;
  // One line with single spaces, used for both the clipboard and the text file.
  const words = phrase.join(" ");

  // Every way of saving goes through this one busy flag, which disables all the save buttons and
  // the way on until the work has ended. The work is passed as a function so that it starts inside
  // whileSaving.
  const save = (work: () => Promise<unknown>) =>
    whileSaving(() => tolerate("Saving a recovery phrase", work()));

  const savePicture = () =>
    save(async () => {
      // The file takes its type from the drawn picture, so the two can't disagree.
      const picture = await drawPhrase(phrase, title());
      await sharePicture(new File([picture], `${name}.jpg`, { type: picture.type }), "");
    });
  const saveText = () =>
    save(() => sharePicture(new File([words], `${name}.txt`, { type: "text/plain" }), ""));

  // Stays outside save, so copying doesn't disable the buttons, and a failure is told to the
  // person.
  async function copy(): Promise<void> {
    try {
      await device.links.setClipboard(words);
      alertService.show(translateText("BACKUP_PHRASE_COPIED"), { title: title() });
    } catch (error) {
      alertFailure("Copying a recovery phrase", error, translateText("COPY_FAILED"), {
        title: title(),
      });
    }
  }

  // Declining the question leaves the person on this page with the same words. The next page calls
  // callBack once the phrase is set up, so that this page closes too.
  async function goOn(): Promise<void> {
    const question = {
      title: translateText("BACKUP_PHRASE_IMPORTANT_TITLE"),
      message: translateText("BACKUP_PHRASE_IMPORTANT_BODY"),
      confirmText: translateText("CONTINUE"),
    };
    if (!(await alertService.ask(question))) return;
    const settings = params?.settings;
    navigationEmit({
      type: "navigate",
      routeName: "VerifyBackupPhraseScreen",
      params: { phrase, settings, callBack: leave },
    });
  }

  return (
    <PhrasePage
      header="BACKUP_PHRASE_SETUP_HEADER"
      title="BACKUP_PHRASE_CREATE_TITLE"
      subtitle="BACKUP_PHRASE_SUBTITLE"
      limit="BACKUP_PHRASE_NOT_ACCOUNT"
      warning="BACKUP_PHRASE_WARNING"
      button="BACKUP_PHRASE_CONTINUE_BUTTON"
      canGoOn={phrase.length > 0 && !isSaving}
      onBack={leave}
      onContinue={() => void goOn()}
    >
      {phrase.length === 0 ? (
        <div className={styles.drawing} role="status">
          <ActivityIndicator size={32} />
          {translateText("BACKUP_PHRASE_GENERATING")}
        </div>
      ) : (
        <>
          <div className={styles.caption}>
            <span>{translateText("BACKUP_PHRASE_12_WORDS")}</span>
            <TextButton onClick={() => void copy()}>
              {translateText("BACKUP_PHRASE_COPY")}
            </TextButton>
          </div>
          <PhraseGrid phrase={phrase} />
          <div className={styles.saves}>
            <AppButton
              variant="soft"
              compact
              iconName="Save-01"
              disabled={isSaving}
              onClick={() => void savePicture()}
            >
              {translateText("BACKUP_PHRASE_SAVE_GALLERY")}
            </AppButton>
            <AppButton
              variant="soft"
              compact
              iconName="Save-01"
              disabled={isSaving}
              onClick={() => void saveText()}
            >
              {translateText("BACKUP_PHRASE_SAVE_FILES")}
            </AppButton>
            {addresses.companionStorePage && (
              <AppButton
                variant="soft"
                compact
                disabled={isSaving}
                onClick={() => void save(saveFileToVemmo)}
              >
                {translateText("BACKUP_PHRASE_SAVE_VEMMO")}
              </AppButton>
            )}
          </div>
        </>
      )}
    </PhrasePage>
  );
}

/**
 * Whoever reads the words can open the account's backup. They outlast the PIN's page, which may come back while
 * somebody is writing them down.
 */
export function CreateBackupPhrase(props: ScreenProps<"CreateBackupPhraseScreen">) {
  // The phrase is drawn above BehindPin. Moved into NewPhrase, it would be lost whenever that is
  // taken down, and other words would come up than those already written down.
  const leave = useLeave();
  const phrase = usePhrase(() => leave?.());
  return (
    <BehindPin>
      <NewPhrase {...props} phrase={phrase} />
    </BehindPin>
  );
}
