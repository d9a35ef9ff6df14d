import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { whileAway } from "@/core/state/away";
import { translateText } from "@/core/texts";
import { device, type PickRequest } from "@/device";
import { UnreadableMediaError } from "@/device/errors";
import { showMainSpinner } from "../device/spinner";

/** Call it from a tap; it never rejects. */
export async function chooseFiles(request: PickRequest): Promise<File[]> {
  try {
    return await whileAway("picker", () => device.pickers.choose(request));
  } catch (error) {
    alertFailure("Opening a picker", error, translateText("PICKER_NOT_OPENED"));
    return [];
  }
}

const WORDS = {
  photo: { waiting: "PROCESSING_IMAGE", unreadable: "NO_IMAGE_DATA_FOUND" },
  photos: { waiting: "PROCESSING_IMAGES", unreadable: "NO_IMAGE_DATA_FOUND" },
  video: { waiting: "PROCESSING_VIDEO", unreadable: "VIDEO_NOT_READABLE" },
  document: { waiting: "PROCESSING_DOCUMENT", unreadable: "FILE_NOT_PREPARED" },
} as const;

/** Covers the screen while `work` runs. A failure is told to the person, and gives `undefined`. */
export async function processing<Result>(
  what: keyof typeof WORDS,
  work: () => Promise<Result>,
  onCancel?: () => void,
): Promise<Result | undefined> {
  const { waiting, unreadable } = WORDS[what];
  showMainSpinner({ show: true, text: translateText(waiting), onCancel });
  try {
    return await work();
  } catch (error) {
    const text = error instanceof UnreadableMediaError ? unreadable : "FILE_NOT_PREPARED";
    alertFailure(`Preparing the ${what}`, error, translateText(text));
    return undefined;
  } finally {
    showMainSpinner(false);
  }
}

/**
 * Like `processing`, for what leaves nothing behind when it is called off. The first time, its code comes over the
 * line, which may be slow: who cancels gets `undefined`.
 */
export function reading<Result>(
  what: keyof typeof WORDS,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result | undefined> {
  const cancelling = new AbortController();
  const { signal } = cancelling;
  const cancelled = new Promise<undefined>((resolve) => {
    signal.addEventListener("abort", () => resolve(undefined));
  });
  const cancel = () => cancelling.abort();
  return processing(what, () => Promise.race([cancelled, work(signal)]), cancel);
}

/** Says why a choice isn't taken. */
export function refuse(...why: Parameters<typeof translateText>): undefined {
  alertService.show(translateText(...why));
}
