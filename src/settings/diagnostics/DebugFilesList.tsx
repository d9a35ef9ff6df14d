/*
 * Shows the account's debug logs, one block each, to be submitted, cleared or deleted. The page
 * holds the list, and each block holds its own busy state. Whatever a block attempts ends in
 * onChanged, which makes the page read the files again, so the sizes and the order shown come from
 * the disk rather than from a guess at what changed.
 */
import { useCallback, useEffect, useState } from "react";
import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { tolerate } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { device } from "@/device";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { SettingPage } from "../page/SettingPage";
import { dayOf, fetchLogFiles, type LogFile, sizeInWords } from "./logList";

interface DebugFileItemProps {
  file: LogFile;
  /** The log that is being written to can be cleared, but not deleted. */
  isFirst: boolean;
  /**
   * Called after each attempt, whether it succeeded or not.
   */
  onChanged(): void;
}

function DebugFileItem({ file, isFirst, onChanged }: DebugFileItemProps) {
  const [isBusy, setBusy] = useState(false);

  /** Says how it went. */
  async function run(work: () => Promise<unknown>, success: TextKey, failure?: TextKey) {
    // Disables the rows of this block alone until the work ends; other logs can still be handled.
    setBusy(true);
    try {
      await work();
      alertService.show(translateText(success));
    } catch (error) {
      // Submitting gives no failure text, so undefined is passed on there; clearing and deleting
      // name their own.
      alertFailure("Handling a log", error, failure && translateText(failure));
    } finally {
      // Runs after a failure too, or the rows would stay disabled.
      setBusy(false);
      onChanged();
    }
  }

  const submit = () => run(() => apiService.uploadDebugFile(file.path), "DEBUG_LOGS_SUBMITTED");

  // Asked before run starts, so the block isn't busy while the question is open, and a refusal
  // neither reads the list again nor shows a message.
  async function confirmed(question: TextKey): Promise<boolean> {
    const confirmText = translateText("CONFIRM");
    return alertService.ask({ noTitle: true, message: translateText(question), confirmText });
  }

  async function clear(): Promise<void> {
    if (!(await confirmed("CLEAR_LOGS_ALERT"))) return;
    // The file is overwritten rather than removed, so the log keeps its place in the list, whereas
    // remove takes its block away.
    await run(() => device.files.write(file.path, ""), "LOG_CLEARED", "LOG_NOT_CLEARED");
  }

  async function remove(): Promise<void> {
    if (!(await confirmed("DELETE_LOG_FILE_ALERT"))) return;
    await run(() => device.files.remove(file.path), "LOG_DELETED", "LOG_NOT_DELETED");
  }

  return (
    <Block title={dayOf(file.name)}>
      <SettingListItem
        text={translateText("SUBMIT_TO_YARVO")}
        detail={sizeInWords(file.size)}
        disabled={isBusy}
        value={isBusy && <ActivityIndicator />}
        DontShowArrow
        onClick={submit}
      />
      <SettingListItem
        destructive
        DontShowArrow
        text={translateText("CLEAR_LOGS")}
        disabled={isBusy}
        onClick={clear}
      />
      {!isFirst && (
        <SettingListItem
          destructive
          DontShowArrow
          text={translateText("DELETE_LOGS")}
          disabled={isBusy}
          onClick={remove}
        />
      )}
    </Block>
  );
}

export function DebugFilesList() {
  // Null until the first reading ends. The empty state needs a length of 0, so it doesn't flash up
  // while the files are still being read.
  const [files, setFiles] = useState<readonly LogFile[] | null>(null);
  const read = useCallback(() => {
    // With [] to fall back on, a listing that fails shows the empty state.
    void tolerate("Listing the logs", fetchLogFiles(), []).then(setFiles);
  }, []);
  // `read` keeps its identity through useCallback, so this runs when the page opens and not on
  // each render.
  useEffect(read, [read]);

  return (
    <SettingPage title="DEBUG_LOG_FILES">
      {files?.length === 0 && <EmptyState icon="Advanced" text={translateText("NO_DEBUG_LOGS")} />}
      {files?.map((file, index) => (
        <DebugFileItem key={file.name} file={file} isFirst={index === 0} onChanged={read} />
      ))}
    </SettingPage>
  );
}
