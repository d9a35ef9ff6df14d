/*
 * Lists the logs that the phone's side keeps, each to be deleted, uploaded or viewed. Uploading
 * and viewing both start by reading the log's entries: one sends them off through a temporary file
 * and offers the resulting address, the other hands them to the LogFileDetail screen. These
 * functions let their errors through, because `run` in the component catches and reports them in
 * one place.
 */
import { useCallback, useEffect, useState } from "react";
import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { deleteLogFile, getAllLogFiles, getLogFileAllData } from "@/core/deviceLogs";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { withMainSpinner } from "@/services/device/spinner";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { takingAway } from "@/ui/kit/gestures/doubleTap";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { useLeave } from "@/ui/shell/navigation/place";
import { titleOf } from "./deviceLogNames";
import styles from "./diagnostics.module.css";

/**
 * The upload takes a path and not the data, so the entries go into a cache file as JSON first.
 * Resolves to the data of the reply, which the caller shows as an address.
 */
async function uploadLog(entries: Record<string, string>): Promise<string> {
  const path = `${device.files.folders.cache}/${getAccurateTime()}.txt`;
  try {
    await device.files.write(path, JSON.stringify(entries));
    // The await matters: with a bare return of the promise, the finally block would remove the
    // file while the upload is still going on.
    return (await apiService.uploadDebugFile(path)).data;
  } finally {
    // Removed after a failed write or upload as well, so that temporary files don't pile up.
    await device.files.remove(path);
  }
}

async function upload(file: string): Promise<void> {
  const entries = await getLogFileAllData(file);
  if (!entries) return;
  // The spinner covers writing and sending, and is gone before the question below appears.
  const address = await withMainSpinner(() => uploadLog(entries));
  const message = `File Uploaded\n${address}`;
  // The address reaches the clipboard only if the person agrees.
  if (await alertService.ask({ noTitle: true, message, confirmText: translateText("COPY") })) {
    await device.links.setClipboard(address);
  }
}

async function view(file: string): Promise<void> {
  const entries = await getLogFileAllData(file);
  if (!entries) {
    alertService.show("No Log Data!");
    return;
  }
  // The keys are times in milliseconds, too large to count as array indexes, so they come out in
  // the order they were put in; reversed, the last one stands first. Being keys of an object they
  // are also unique, which the detail screen needs to tell its rows apart.
  const logFileData = Object.entries(entries).reverse();
  const params = { fileName: titleOf(file), logFileData };
  navigationEmit({ type: "navigate", routeName: "LogFileDetail", params });
}

/** What the phone's side has logged. Support names the screen; no control leads to it. */
export function LogFiles() {
  const leave = useLeave();
  const [files, setFiles] = useState<readonly string[]>();

  // Sorted by the raw file name, not by the title shown. Also runs after a deletion, but only a
  // successful one; otherwise the list stays as it is.
  const list = useCallback(async () => setFiles((await getAllLogFiles()).sort()), []);
  useEffect(() => inBackground("Listing the phone's logs", list()), [list]);

  // Takes work that has already begun and returns nothing, so click handlers needn't wait or
  // catch.
  const run = (work: Promise<void>) =>
    void work.catch((error: unknown) => alertFailure("Handling a log of the phone", error));

  return (
    <Screen>
      <SettingHeaderComponent title="LOG FILES" onBack={leave} />
      <ScrollArea>
        {files?.length === 0 && (
          <EmptyState icon="Advanced" text={translateText("NO_DEBUG_LOGS")} />
        )}
        {files && files.length > 0 && (
          <Block>
            {files.map((file) => (
              <div key={file} className={styles.file}>
                <span className="one-line">{titleOf(file)}</span>
                <span className={styles.actions}>
                  <IconButton
                    name="Delete-01"
                    label={translateText("DELETE")}
                    className={styles.bad}
                    onClick={takingAway(() => run(deleteLogFile(file).then(list)))}
                  />
                  <TextButton onClick={() => run(upload(file))}>Upload</TextButton>
                  <IconButton name="eye" label={titleOf(file)} onClick={() => run(view(file))} />
                </span>
              </div>
            ))}
          </Block>
        )}
      </ScrollArea>
    </Screen>
  );
}
