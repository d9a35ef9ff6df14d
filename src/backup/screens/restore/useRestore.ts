import { useEffect, useEffectEvent, useState } from "react";
import { apiService } from "@/api";
import { isUnauthorised } from "@/api/errors";
import { backupState } from "@/backup/backupState";
import { hasJustSignedIn } from "@/backup/login/justSignedIn";
import {
  didRestoreFindNothing,
  getLastRestoreFailure,
  getLastRestoreFailureCode,
} from "@/backup/restore/failure";
import { restoreFromActiveSource } from "@/backup/restore/sequence";
import { discardBackupAfterSkip } from "@/backup/runs/skip";
import { getBackupSecretKey } from "@/backup/secretKey";
import { areOnlyFilesOwed, isDbRestoreDone, isDbRestoreInFlight } from "@/backup/state/restore";
import type { RestoreStep } from "@/backup/state/steps";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { endOutsideDecoy, isConcealing } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { watchAccount } from "@/core/async/lateReplies";
import { EListners } from "@/core/channels";
import { inBackground, logFailure } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { type TextKey, translateText } from "@/core/texts";
import { InitSocket } from "@/transport";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";

const POLL_MS = 1000;
const SKIP_LIMIT_MS = 8000;

const STEPS: Record<RestoreStep["phase"], TextKey> = {
  downloading: "RESTORE_STEP_DOWNLOADING",
  database: "RESTORING_MESSAGES",
  media: "RESTORING_MEDIA",
  done: "RESTORING_MESSAGES",
};

function tell(text: TextKey, detail = ""): void {
  // A restore outlasts the page on which it was begun.
  if (isConcealing()) return;
  alertService.show(translateText(text) + detail, { title: translateText("RESTORE_BACKUP") });
}

/**
 * Whether the account was taken to another phone, or its PIN or password changed there, so that nothing can succeed
 * here any more. A sign-in connects only once the offer is answered. This does so now, and leads to what is owed.
 */
async function hasSessionEnded(): Promise<boolean> {
  const isOver = await apiService.getUserDetail().then(() => false, isUnauthorised);
  if (isOver) inBackground("Connecting", InitSocket());
  return isOver;
}

/** Where the PIN didn't open the old backup's key, there is none for a new backup either. */
async function offerNewWords(): Promise<void> {
  if (getBackupSecretKey() || isConcealing()) return;
  const question = {
    title: translateText("BACKUP"),
    message: translateText("RESTORE_SKIPPED_WITHOUT_KEY"),
    confirmText: translateText("SETUP_NOW"),
    cancelText: translateText("NOT_NOW"),
  };
  if (!(await alertService.ask(question))) return;
  navigationEmit({ type: "navigate", routeName: "BackupSettingsScreen" });
}

/** What restoring and deleting do. A restore that was already running is followed to its end. */
export function useRestore(goOn: () => Promise<void>) {
  const [step, setStep] = useState<RestoreStep | null>(null);
  const [isFollowing, setIsFollowing] = useState(isDbRestoreInFlight);
  const [isSkipping, setIsSkipping] = useState(false);
  const [isOwn, setIsOwn] = useState(false);
  const [isPhraseNeeded, setIsPhraseNeeded] = useState(false);
  const [isOwnerHere, setIsOwnerHere] = useState(hasJustSignedIn);

  const follow = useEffectEvent(() => {
    setIsOwnerHere(hasJustSignedIn());
    if (isOwn) return;
    const isDone = areOnlyFilesOwed() || (isFollowing && isDbRestoreDone());
    if (isDone) void goOn();
    else setIsFollowing(isDbRestoreInFlight());
  });
  useEffect(() => {
    follow();
    const timer = setInterval(follow, POLL_MS);
    return () => clearInterval(timer);
  }, []);

  useLocalEvent(EListners.backupVemmoRestoreDone, (isRestored) => {
    setIsFollowing(false);
    tell(isRestored === true ? "RESTORE_COMPLETE" : "RESTORE_FAILED");
    if (isRestored === true) void goOn();
  });

  async function restore(): Promise<void> {
    const isSameAccount = watchAccount();
    setIsOwn(true);
    setStep({ phase: "downloading", current: 0, total: 0 });
    let result: boolean | "busy";
    let isOver = false;
    try {
      // The rest of the sign-in follows, which would lead whoever has typed a decoy PIN away from where he is.
      result = await endOutsideDecoy(restoreFromActiveSource(setStep));
      isOver = !result && (await hasSessionEnded());
    } finally {
      setStep(null);
      setIsOwn(false);
    }
    // It goes on when its account has been signed out. The next one has an offer of its own.
    if (isOver || !isSameAccount()) return;
    if (result === "busy") setIsFollowing(true);
    else if (result) await goOn();
    else if (backupState.get().awaitingVemmoRestore) setIsFollowing(true);
    else if (getLastRestoreFailureCode() === "no-key") setIsPhraseNeeded(true);
    else if (didRestoreFindNothing()) {
      tell("RESTORE_NOTHING_FOUND");
      await goOn();
    } else {
      const reason = getLastRestoreFailure();
      tell("RESTORE_FAILED", reason && `\n\n(${reason})`);
    }
  }

  /** The question may stay open until somebody else has the phone. */
  async function skip(isStillOwner: () => boolean): Promise<void> {
    const question = {
      title: translateText("RESTORE_DELETE_BACKUP"),
      message: translateText("RESTORE_SKIP_WARNING"),
      confirmText: translateText("DELETE"),
      style: "destructive",
    } as const;
    const isSameAccount = watchAccount();
    // Asked while the person reads. A sign-out takes the question along.
    const isOver = hasSessionEnded();
    if (!(await alertService.ask(question)) || !isStillOwner()) return;
    setIsSkipping(true);
    try {
      if (await isOver) return;
      const discarding = discardBackupAfterSkip(currentUserNumber());
      await endOutsideDecoy(withDeadline(discarding, SKIP_LIMIT_MS, "Deleting the backup"));
    } catch (error) {
      // The rest of the old backup goes later.
      logFailure("Deleting a skipped backup", error);
    } finally {
      setIsSkipping(false);
    }
    await goOn();
    if (isSameAccount()) await offerNewWords();
  }

  const text = isSkipping ? "RESTORE_SKIPPING" : STEPS[step?.phase ?? "database"];
  const isCounted = step !== null && step.phase !== "downloading" && step.total > 1;
  return {
    isBusy: isOwn || isFollowing || isSkipping,
    status: translateText(text),
    /** Null while how much is left isn't known. */
    percent: isCounted ? Math.round((100 * Math.min(step.current, step.total)) / step.total) : null,
    restore,
    skip,
    /** Whoever sees this has just signed in. */
    isOwnerHere,
    /** The PIN doesn't open this backup. */
    isPhraseNeeded,
    closePhrase: () => setIsPhraseNeeded(false),
  };
}
