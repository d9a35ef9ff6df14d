/*
 * Shows an account's backup settings and carries out what is changed there, unless an earlier
 * backup still waits to be restored: then the offer stands in their place. BackupSettings chooses
 * between these two, and Settings between the introduction and the switches. The page draws what
 * useShownSettings last read, so it is read again on focus, after a run, after switching and after
 * the server's answer. Steps that remove the server's copy pass withPin first. A run that finds
 * the server full can lead through makeRoom to another run.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { askForPin } from "@/account/ownerHere/askForPin";
import { backupState } from "@/backup/backupState";
import { fetchBackupStatus } from "@/backup/keys/serverSettings";
import { resolveEnablePath } from "@/backup/keys/service";
import { uploadIncludedMedia } from "@/backup/media/reports";
import { deleteLeftOutMedia, hasLeftOutMedia } from "@/backup/media/retention";
import { runBackupNow } from "@/backup/runs/triggers";
import { getBackupSecretKey } from "@/backup/secretKey";
import * as settings from "@/backup/settings";
import { RestoreOfferStore } from "@/backup/state/offerStore";
import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { useStore } from "@/core/createStore";
import { inBackground, logFailure } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { Block, SettingListItem, SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import { useFocusEffect, useIsFocused, useLeave } from "@/ui/shell/navigation/place";
import { showBackupApiError } from "../errors";
import { RestoreOfferPage } from "../restore/RestoreBackup";
import { BackupGetStarted } from "./BackupGetStarted";
import { BackupNowCard } from "./BackupNowCard";
import { disableBackup, enableCloud, networkFor, scheduleFor, wantsRoom } from "./changes";
import { tellOutcome } from "./outcomes";
import styles from "./settings.module.css";
import { useBackupProgress } from "./useBackupProgress";
import { useShownSettings } from "./useShownSettings";

/**
 * The "test" frequency is listed only where BACKUP_SHOW_TEST_OPTION is set.
 */
const FREQUENCIES = Object.values(settings.EBackupFrequency).filter(
  (frequency) => frequency !== "test" || settings.BACKUP_SHOW_TEST_OPTION,
);

/**
 * Without a `resume` there is no sign-in to finish, so an answer given on this page connects
 * nothing.
 */
const NOTHING_WAITS = {};

/**
 * A key already stored for the account settles it at once. Only without one is resolveEnablePath
 * asked.
 */
const pathToKey = async (account: string) =>
  getBackupSecretKey(account) ? "ready" : resolveEnablePath(account);

/** The server may have been told something else by another phone. */
async function followServer(account: string, isOpen: () => boolean): Promise<void> {
  // Read before the first wait, so the server's answer is compared with the state in which the
  // page was opened.
  const wasEnabled = settings.isBackupEnabled(account);
  const status = await fetchBackupStatus(account);
  // Without an answer the phone keeps its setting, and an answer for an account that has since
  // been left changes nothing.
  if (!status || account !== currentUserNumber()) return;
  // Off at the server counts as "fresh", just like an account without keys: if backup was on here,
  // it is switched off here. The path "error" matches no branch below and leaves everything as it
  // was.
  const path = status.isEnabled ? await pathToKey(account) : "fresh";
  if (path === "fresh") {
    if (wasEnabled) settings.switchBackupOffHere(account);
  } else if (path === "needs-phrase") {
    // Whoever has left the page by then is doing something else.
    if (isOpen()) navigationEmit({ type: "navigate", routeName: "RecoverBackupKeyScreen" });
  } else if (path === "ready" && !wasEnabled && settings.getBackupDestination(account) !== "none") {
    // The server says on, the key is at hand and the phone had it off, so the phone follows. An
    // account whose destination is "none" stays off.
    settings.setBackupEnabled(true, account);
  }
}

function Settings() {
  const leave = useLeave();
  const account = currentUserNumber();
  const progress = useBackupProgress();
  const { shown, refresh, change } = useShownSettings();
  // Keeps the settings on view while the first switching on runs, when isEnabled is still false.
  // If that fails, they stay, and the introduction doesn't come back.
  const [hasStarted, setHasStarted] = useState(false);
  const [isPreparing, setIsPreparing] = useState(false);
  const destination = useStore(backupState, (state) => state.destination);

  // Another screen, such as the one for the phrase, may have changed what is stored while it lay
  // over this page.
  useFocusEffect(refresh);
  // An effect event calls the latest refresh without being a dependency, so a new refresh function
  // doesn't start the effects below again.
  const reread = useEffectEvent(refresh);
  // biome-ignore lint/correctness/useExhaustiveDependencies: both tell that something was stored
  useEffect(() => reread(), [progress.isBusy, destination]);
  // Asks once for each account shown. Leaving the page only keeps the phrase screen from opening;
  // what the server said is still stored. The settings are read again even when asking has failed.
  useEffect(() => {
    let isOpen = true;
    const following = followServer(account, () => isOpen).finally(() => reread());
    inBackground("Asking whether backup is on", following);
    return () => {
      isOpen = false;
    };
  }, [account]);

  async function toggleCloud(isOn: boolean): Promise<void> {
    setIsPreparing(true);
    try {
      await (isOn ? enableCloud(account) : disableBackup(account));
    } catch (error) {
      logFailure("Switching backup on or off", error);
      showBackupApiError(error);
    } finally {
      // Also after a failure, so that the switches are released and show what is really stored.
      setIsPreparing(false);
      refresh();
    }
  }

  /** The server's copy goes, and whoever has borrowed the open phone could then erase the chats for good. */
  const withPin = (step: () => void) =>
    askForPin(() => {
      // Goes back from the PIN first, so that the step doesn't begin on top of it.
      navigationEmit({ type: "goback" });
      step();
    });

  async function run(): Promise<void> {
    const result = await progress.whileRunning(runBackupNow);
    refresh();
    // Room can be made only if media that are now left out still lie on the server. A full server
    // without them is told like any other outcome.
    const isRoomTaken = result.outcome === "server-full" && (await hasLeftOutMedia(account));
    // A backup can take long. If the account has changed or the app is concealing by now, nobody
    // is asked about making room.
    if (!isRoomTaken || account !== currentUserNumber() || isConcealing()) tellOutcome(result);
    else if (await wantsRoom()) withPin(() => inBackground("Making room", makeRoom()));
  }

  // Deletes first, so that the new run finds the room. If the server is full even then, run asks
  // again only while left-out media remain.
  async function makeRoom(): Promise<void> {
    await deleteLeftOutMedia(account);
    await run();
  }

  /** What was sent before goes from the server a week later, or at once where its room is needed. */
  async function leaveOutMedia(): Promise<void> {
    // With a full server the media go at once, so the person is asked before the PIN, and a no
    // leaves the switch as it was. Otherwise the PIN comes straight away.
    const isFull = backupState.get().serverFullFor === account;
    if (isFull && !(await wantsRoom())) return;
    withPin(() =>
      change({ includeMedia: false }, { includeMedia: false }, () => {
        // Stored before makeRoom starts, because the backup it runs should already leave the media
        // out.
        settings.setBackupMediaIncluded(false, account);
        if (isFull) inBackground("Making room", makeRoom());
      }),
    );
  }

  // Taking media in deletes nothing, so no PIN is asked. The choice is stored before the upload
  // begins.
  const takeInMedia = () =>
    change({ includeMedia: true }, { includeMedia: true }, () => {
      settings.setBackupMediaIncluded(true, account);
      inBackground("Uploading media", uploadIncludedMedia(account));
    });

  const { isEnabled, frequency, includeMedia, isCellularAllowed } = shown;
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("BACKUP")} onBack={leave} />
      {!isEnabled && !hasStarted ? (
        <BackupGetStarted
          onReady={() => {
            setHasStarted(true);
            void toggleCloud(true);
          }}
        />
      ) : (
        <ScrollArea className={styles.page}>
          <Block note={translateText("BACKUP_DESTINATION_CLOUD_DESC")}>
            <SettingSwitch
              text={translateText("BACKUP_DESTINATION_CLOUD")}
              controlled
              defaultValue={shown.destination === "cloud"}
              disabled={isPreparing || progress.isBusy}
              callback={(isOn) =>
                isOn ? void toggleCloud(true) : withPin(() => void toggleCloud(false))
              }
            />
          </Block>
          <Block>
            <SettingSwitch
              text={translateText("BACKUP_INCLUDE_MEDIA")}
              detail={translateText("BACKUP_INCLUDE_MEDIA_DESC")}
              controlled
              defaultValue={includeMedia}
              disabled={!isEnabled}
              callback={(isOn) => (isOn ? takeInMedia() : void leaveOutMedia())}
            />
            <SettingSwitch
              text={translateText("BACKUP_USE_CELLULAR")}
              detail={translateText(
                device.network.knowsLine() ? "BACKUP_MEDIA_NETWORK_DESC" : "BACKUP_LINE_UNKNOWN",
              )}
              controlled
              defaultValue={isCellularAllowed}
              disabled={!isEnabled || !includeMedia}
              callback={(isOn) =>
                change({ isCellularAllowed: isOn }, { network: networkFor(isOn) }, () =>
                  settings.setCellularAllowedForMedia(isOn, account),
                )
              }
            />
          </Block>
          {shown.hasVemmoWarning && (
            <p role="alert" className={styles.warning}>
              <Icon name="warning" />
              {translateText("BACKUP_VEMMO_ACCOUNT_WARNING")}
            </p>
          )}
          <Block
            title={translateText("BACKUP_AUTOMATIC")}
            note={translateText("BACKUP_WHILE_OPEN")}
          >
            {FREQUENCIES.map((option) => (
              <SettingListItem
                key={option}
                data-testid={`backup_frequency_${option}`}
                text={translateText(settings.BACKUP_FREQUENCY_LABELS[option])}
                showAdded={option === frequency}
                DontShowArrow
                disabled={!isEnabled || isPreparing}
                onClick={() =>
                  change({ frequency: option }, { schedule: scheduleFor(option) }, () =>
                    settings.setBackupFrequency(option, account),
                  )
                }
              />
            ))}
          </Block>
          <BackupNowCard
            progress={progress}
            lastBackupAt={shown.lastBackupAt}
            isPreparing={isPreparing}
            disabled={!isEnabled || isPreparing}
            onRun={() => inBackground("Backing up", run())}
          />
        </ScrollArea>
      )}
    </Screen>
  );
}

/** Until an earlier backup has been restored or given up, nothing takes its place, and there is nothing to set. */
export function BackupSettings() {
  const leave = useLeave();
  const isFocused = useIsFocused();
  // Read once, at the first drawing. Later offers come in through the check below, and onAnswered
  // clears it.
  const [isOffered, setOffered] = useState(() => RestoreOfferStore.getPending() !== null);
  // Drawn again when an offer comes, or was put off at the gate.
  useStore(backupState, (state) => state.restoreOffer);
  // Setting state while drawing makes React draw again at once, and `!isOffered` keeps that from
  // repeating. An offer that comes while another screen is in front is taken up when this page has
  // the focus again.
  if (isFocused && !isOffered && RestoreOfferStore.getPending()) setOffered(true);
  useEffect(() => {
    if (!isOffered) return;
    // The store is told for as long as this page holds the offer. The cleanup takes that back on
    // leaving as well as after the answer.
    RestoreOfferStore.noteScreen(true);
    return () => RestoreOfferStore.noteScreen(false);
  }, [isOffered]);

  function onAnswered(): void {
    // An offer that is still pending was put off: the settings stay closed and the page is left.
    // With none pending, the old backup was restored or given up, and the settings open.
    if (RestoreOfferStore.getPending()) leave?.();
    else setOffered(false);
  }

  if (!isOffered) return <Settings />;
  return <RestoreOfferPage asksForPin onward={NOTHING_WAITS} onAnswered={onAnswered} />;
}
