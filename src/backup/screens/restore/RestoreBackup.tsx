/*
 * Asks whether a found backup should be restored, put off or deleted, and shows the progress in
 * place of the question while work runs. useRestore does the restoring and deleting, and useOnward
 * leads on afterwards: its goOn is handed to useRestore, so the two run in sequence. If the phrase
 * is needed, the phrase entry takes over the page, and opening the key starts the restore again.
 * While the page is up, RestoreOfferStore knows of it and the screen is kept awake.
 */
import { useEffect, useState } from "react";
import { askForPin } from "@/account/ownerHere/askForPin";
import { hasJustSignedIn, watchOwner } from "@/backup/login/justSignedIn";
import {
  type BackupOriginDevice,
  getLastDeviceInfo,
  hasDeviceDetail,
  loadDeviceInfo,
} from "@/backup/restore/origin";
import { RestoreOfferStore } from "@/backup/state/offerStore";
import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { fullTimeLabel } from "@/services/texts/timeLabels";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { Icon } from "@/ui/kit/icons/Icon";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { BackupProgress } from "../BackupProgress";
import { PhraseEntry } from "../phrase/PhraseEntry";
import { type Onward, useOnward } from "./onward";
import styles from "./restore.module.css";
import { useRestore } from "./useRestore";

declare module "@/core/navigation" {
  interface RouteParams {
    RestoreBackupScreen: Onward;
  }
}

/**
 * Copes with either part missing: no time gives the device's name alone, which may be empty; a
 * time without a name gives the text with only the date; both give the full text.
 */
function detailOf({ deviceName, lastBackupAt }: BackupOriginDevice): string {
  if (!lastBackupAt) return deviceName;
  const when = fullTimeLabel(lastBackupAt);
  return deviceName
    ? translateText("RESTORE_BACKUP_FROM_DEVICE_ON", deviceName, when)
    : translateText("RESTORE_BACKUP_LAST_ON", when);
}

function useOrigin(): BackupOriginDevice {
  // Starts with what is already known, so a known device shows at once; the function is passed
  // uncalled and runs only for the first render.
  const [origin, setOrigin] = useState(getLastDeviceInfo);
  useEffect(() => {
    if (hasDeviceDetail(getLastDeviceInfo())) return;
    // An answer without detail is dropped, so what is shown is never replaced by something
    // emptier.
    const shown = loadDeviceInfo().then((loaded) => hasDeviceDetail(loaded) && setOrigin(loaded));
    inBackground("Asking where the backup is from", shown);
  }, []);
  return origin;
}

interface RestoreOfferProps {
  onward: Onward;
  /** Also once it is put off. */
  onAnswered?: () => void;
  /**
   * Whoever has borrowed the open phone mustn't delete the backup. A page that can't ask for the PIN lets only those do it
   * who have just signed in.
   */
  asksForPin?: boolean;
}

/** The one question after a sign-in with a backup behind it: bring it back now, later or never. */
export function RestoreOfferPage({ onward, onAnswered, asksForPin }: RestoreOfferProps) {
  const origin = useOrigin();
  const { goOn, putOff, isGoingOn } = useOnward(onward, onAnswered);
  const answers = useRestore(goOn);
  const { percent, restore, skip, isOwnerHere, closePhrase } = answers;
  // Covers the way on as well as the restore, so the buttons don't come back to life between the
  // two.
  const isBusy = answers.isBusy || isGoingOn;
  // useRestore's status counts only while it is at work; during the way on the page says that it
  // is connecting.
  const status = answers.isBusy ? answers.status : translateText("CONNECTING");

  // Both are undone when the page goes: otherwise the store would still count the offer as shown,
  // and the screen would be kept awake.
  useEffect(() => {
    RestoreOfferStore.noteUi(true);
    const letSleep = device.screen.keepAwake();
    return () => {
      RestoreOfferStore.noteUi(false);
      letSleep();
    };
  }, []);

  // Has to stay below the hooks, as React needs the same hooks in the same order on each render.
  // As the component itself stays mounted, the state of useRestore and the keep-awake outlast the
  // phrase entry.
  if (answers.isPhraseNeeded) {
    return (
      <PhraseEntry
        onBack={closePhrase}
        onOpened={() => {
          // Closed first, so that the offer is back to show the progress of the restore that
          // follows.
          closePhrase();
          return restore();
        }}
        onExhausted={() => {
          // Running out of tries only returns to the offer with a notice; nothing is deleted here.
          closePhrase();
          alertService.show(translateText("BACKUP_PHRASE_RECOVER_KEPT"), {
            title: translateText("BACKUP_PHRASE_RECOVER_TITLE"),
          });
        }}
      />
    );
  }
  // Takes a function and not a yes or no, so that ownership can be asked again when the deletion
  // is about to happen. Someone who has just signed in is checked by hasJustSignedIn, and someone
  // who gave the PIN by a watch begun at that moment.
  const deleteBackup = (isStillOwner: () => boolean) =>
    inBackground("Skipping a restore", skip(isStillOwner));
  // Nothing is deleted unless askForPin calls back; the step back comes first, so the deletion
  // runs with the offer in front.
  const deleteAfterPin = () =>
    askForPin(() => {
      navigationEmit({ type: "goback" });
      deleteBackup(watchOwner());
    });
  // Only a clear "different" speaks of another device; any other verdict gets the plain text.
  const found =
    origin.verdict === "different" ? "RESTORE_BACKUP_OTHER_DEVICE" : "RESTORE_BACKUP_FOUND";
  return (
    <Screen background="start" className={styles.page} data-testid="restoreBackup">
      <div className={styles.seal}>
        <Icon name="Download" size={52} duotone />
        <h1>{translateText("RESTORE_BACKUP")}</h1>
      </div>
      <div className={styles.answers}>
        {isBusy ? (
          <BackupProgress label={status} percent={percent} />
        ) : (
          <div>
            <p>{translateText(found)}</p>
            <p className="secondary">{detailOf(origin)}</p>
            <p className={styles.later}>{translateText("RESTORE_LATER")}</p>
          </div>
        )}
        <AppButton showLoader={isBusy} onClick={() => inBackground("Restoring", restore())}>
          {translateText("RESTORE")}
        </AppButton>
        <AppButton
          variant="soft"
          disabled={isBusy}
          onClick={() => inBackground("Putting a restore off", putOff())}
        >
          {translateText("NOT_NOW")}
        </AppButton>
        {(asksForPin || isOwnerHere) && (
          <TextButton
            className={styles.delete}
            disabled={isBusy}
            onClick={() => (asksForPin ? deleteAfterPin() : deleteBackup(hasJustSignedIn))}
          >
            {translateText("RESTORE_DELETE_BACKUP")}
          </TextButton>
        )}
      </div>
    </Screen>
  );
}

/** As a screen of its own, where the sign-in waits for the answer. */
export function RestoreBackup({ params }: ScreenProps<"RestoreBackupScreen">) {
  // Keeps the first parameters for as long as the screen lives, so later ones can't change where
  // the answer leads.
  const [onward] = useState(params);
  useEffect(() => {
    // A killed app asks again, through the gate.
    RestoreOfferStore.remember({ routeName: Screens.messages });
    // Marks the offer as standing on a screen of its own, apart from noteUi, which the page sets
    // wherever it is shown.
    RestoreOfferStore.noteScreen(true);
    return () => RestoreOfferStore.noteScreen(false);
  }, []);
  return <RestoreOfferPage onward={onward} />;
}
