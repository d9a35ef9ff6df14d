import { useEffect, useEffectEvent, useRef, useState } from "react";
import { toastFailure } from "@/api/tellFailure";
import { inBackground } from "@/core/debugLog";
import { onTransferChange, transferOf, useTransfer } from "@/core/media/progress";
import { useIsSocketConnected } from "@/core/state/socket";
import type { TextKey } from "@/core/texts";
import { dbService } from "@/db";
import { explainTransfer } from "@/messaging/files/failures";
import { downloadMedia, type MediaState, mediaStateOf } from "@/messaging/media";
import type { MessageRecord } from "@/wire/records/message";
import { useAuthor } from "../../bubbles/people/author";
import { mediaDownloadQueue } from "./downloadQueue";
import { isTrusted, mayComeUnasked } from "./unasked";

export interface Download {
  isBusy: boolean;
  percent: number;
  /** What is happening, or what a tap does. */
  status: TextKey;
  start(): void;
}

const PROMPTS: Partial<Record<MediaState, TextKey>> = {
  remote: "TAP_TO_DOWNLOAD",
  failed: "DOWNLOAD_FAILED_TAP",
  fetched: "TAP_TO_SHOW",
};

/** Tells `onMove` of this message's progress for as long as `download` runs. */
function followed(message: MessageRecord, download: Promise<void>, onMove: () => void) {
  let known = transferOf(message);
  const stop = onTransferChange(() => {
    if (known !== transferOf(message)) onMove();
    known = transferOf(message);
  });
  return download.finally(stop);
}

/** Has a contact's file wait in the queue while its bubble is there. The file gets one try. */
function useEnrolment(message: MessageRecord, download: () => Promise<void>): void {
  const { id, created, user, isMine, isMessageFor } = message;
  const { isStranger } = useAuthor(message);
  // Tried without a connection, it would fail and then wait for a tap.
  const isWanted = useIsSocketConnected() && mayComeUnasked(message);
  const hasTried = useRef(false);
  const run = useEffectEvent((keepAlive: () => void) => {
    hasTried.current = true;
    return followed(message, download(), keepAlive);
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: a stranger who is saved is looked up again
  useEffect(() => {
    if (!isWanted) return;
    let isMounted = true;
    async function enrol(): Promise<void> {
      if (hasTried.current) return;
      const mayCome = isMine || isTrusted(await dbService.getFriendByNumber(user, isMessageFor));
      if (!mayCome || !isMounted || hasTried.current) return;
      mediaDownloadQueue.enqueue({ id: String(id), order: Number(created) || 0, run });
    }
    const tryAutoEnqueue = () => inBackground("Queueing a download", enrol());
    tryAutoEnqueue();
    const stopRetrying = mediaDownloadQueue.onIdle(tryAutoEnqueue);
    return () => {
      isMounted = false;
      stopRetrying();
      mediaDownloadQueue.remove(String(id));
    };
  }, [isWanted, isStranger, id, created, user, isMine, isMessageFor]);
}

/** The download of a message's file, by itself or by a tap. Undefined when there is none to make. */
export function useDownload(message: MessageRecord): Download | undefined {
  const transfer = useTransfer(message);
  // True also after a success, which the row tells a moment later.
  const [isRequested, setRequested] = useState(false);

  async function download(): Promise<void> {
    setRequested(true);
    try {
      await downloadMedia(message);
    } catch (error) {
      setRequested(false);
      throw error;
    }
  }
  useEnrolment(message, download);

  function start(): void {
    mediaDownloadQueue.remove(String(message.id));
    download().catch((error: unknown) => {
      toastFailure("Downloading a file", error, explainTransfer(error));
    });
  }

  const state = mediaStateOf(message);
  const prompt = PROMPTS[state];
  if (!prompt) return undefined;
  const isBusy = isRequested || transfer !== undefined;
  const isFetched = state === "fetched" || transfer?.stage === "decrypting";
  const percent = isFetched ? 100 : (transfer?.percent ?? 0);
  return { isBusy, percent, status: isBusy ? "DOWNLOADING" : prompt, start };
}
