import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { watchAccount } from "@/core/async/lateReplies";
import { whileAway } from "@/core/state/away";
import { translateText } from "@/core/texts";
import { device, type PickRequest } from "@/device";
import { UnreadableMediaError } from "@/device/errors";
import { untilCancelled, withMainSpinner } from "../device/spinner";

/** Call it from a tap; it never rejects. Nothing is chosen once the account has gone for which it was asked. */
export async function chooseFiles(request: PickRequest): Promise<File[]> {
  const isSameAccount = watchAccount();
  try {
    const files = await whileAway("picker", () => device.pickers.choose(request));
    return isSameAccount() ? files : [];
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
  sound: { waiting: "PROCESSING_DOCUMENT", unreadable: "AUDIO_NOT_READABLE" },
} as const;

/** A failure is told to the person, and gives `undefined`. */
async function orTell<Result>(what: keyof typeof WORDS, work: Promise<Result>) {
  try {
    return await work;
  } catch (error) {
    const text =
      error instanceof UnreadableMediaError ? WORDS[what].unreadable : "FILE_NOT_PREPARED";
    alertFailure(`Preparing the ${what}`, error, translateText(text));
    return undefined;
  }
}

const waitingFor = (what: keyof typeof WORDS) => translateText(WORDS[what].waiting);

/** Covers the screen while `work` runs. */
export function processing<Result>(
  what: keyof typeof WORDS,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  return orTell(what, withMainSpinner(work, { show: true, text: waitingFor(what) }));
}

/** Like `processing`, for what leaves nothing behind when it is called off: who cancels gets `undefined`. */
export function reading<Result>(
  what: keyof typeof WORDS,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result | undefined> {
  return orTell(what, untilCancelled(work, waitingFor(what)));
}

/** Says why a choice isn't taken. */
export function refuse(...why: Parameters<typeof translateText>): undefined {
  alertService.show(translateText(...why));
}
