/** What the signed-in person sets up, so as to get back in later. */

import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { isUndecided } from "@/api/undecided";
import { alertService } from "@/core/alerts";
import { whenChatsMayShow } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { changeOwnSettings, followServer } from "@/services/session/serverCopy";
import { createHash } from "@/wire/digest";
import type { ApiReply } from "@/wire/records/account";

type Mark = "isRecoveryEmailAdded" | "isRecoverySQAdded" | "isRecoveryPPAdded";

/** The mark only follows the server, which repeats it at the next start. */
async function save(send: () => Promise<ApiReply>, mark: Mark): Promise<void> {
  // Taken before anything is sent, so that an answer arriving after a change of account doesn't
  // mark the wrong record.
  const isSameAccount = watchAccount();
  const isMarked = () => Boolean(corvelService.get()[mark]);
  // Read before sending, because a mark that was there already can't show that this save went
  // through.
  const wasMarked = isMarked();
  async function sendAndMark(): Promise<void> {
    const reply = await send();
    if (reply.status === "error") throw new RefusalError(reply.data);
    if (!isSameAccount()) return;
    await tolerate("Marking a way of recovery", corvelService.set({ [mark]: true }));
  }
  try {
    await changeOwnSettings(sendAndMark);
  } catch (error) {
    // A clear refusal is passed on as it is. Only when the server may have acted without our
    // hearing of it is it worth asking.
    if (!isUndecided(error)) throw error;
    // A mailed code is used up by now, if only its answer was lost.
    await tolerate("Asking for the ways of recovery", followServer());
    // If the first phrase is saved and its answer lost, the mark goes from false to true and the
    // save counts as done. If a phrase is replaced, the mark was true all along and proves
    // nothing, so the error stands.
    if (wasMarked || !isSameAccount() || !isMarked()) throw error;
  }
}

export interface ChosenAnswer {
  /** The question's place in the list, from 0. */
  index: number;
  answer: string;
}

export function saveQuestions(chosen: ChosenAnswer[]): Promise<void> {
  // The server counts questions from 1 and the list from 0, so place 0 is sent as QId 1.
  const Questions = JSON.stringify(chosen.map(({ index, answer }) => ({ QId: index + 1, answer })));
  return save(() => apiService.setSecurityQuestions({ Questions }), "isRecoverySQAdded");
}

export function savePhrase(phrase: string, PhraseHint: string): Promise<void> {
  return save(() => apiService.setRecoveryPhrase({ phrase, PhraseHint }), "isRecoveryPPAdded");
}

/** Where two-step verification is set up, another address takes the former one's place. */
async function offerToMoveCodes(isSameAccount: () => boolean): Promise<void> {
  await whenChatsMayShow();
  // The wait may be long, and the account may have changed meanwhile. The offer concerns only the
  // one whose email was saved.
  if (!isSameAccount()) return;
  const isWanted = await alertService.ask({
    message: translateText("CODES_GO_TO_OLD_EMAIL"),
    confirmText: translateText("GO_TO_SETTINGS"),
    cancelText: translateText("NOT_NOW"),
  });
  if (isWanted) navigationEmit({ type: "navigate", routeName: Screens.twoFactorVerification });
}

export async function saveEmail(Email: string, code: string): Promise<void> {
  const isSameAccount = watchAccount();
  const Code = await createHash(code);
  // Stays undefined if the answer was lost, even when save then finds the email marked. No offer
  // is made in that case.
  let isFormerInUse: boolean | undefined;
  async function send(): Promise<ApiReply> {
    const reply = await apiService.verifyRecoveryEmail({ Email, Code });
    if (reply.status === "ok") ({ isFormerInUse } = reply.data);
    return reply;
  }
  await save(send, "isRecoveryEmailAdded");
  if (isFormerInUse) {
    // Not awaited, so the page can close while the question is still waiting to be shown or
    // answered.
    inBackground("Offering to move the mailed codes", offerToMoveCodes(isSameAccount));
  }
}
