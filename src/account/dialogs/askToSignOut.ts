/*
 * Asks whether to sign out, with a message put together from the question and from what leaving
 * costs at that moment. A running call refuses the step both before the question and after a yes.
 */
import { plainAlerts } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { type TextKey, translateText } from "@/core/texts";
import { isSending } from "@/services/session/sending";
import { costsOfLeaving } from "./askToLeave";
import { isHeldByCall } from "./heldByCall";

async function wordsOf(question: TextKey, values: string[]): Promise<string> {
  const words = [translateText(question, ...values)];
  if (question === "LEAVE_LINKED_DEVICE_QUESTION") {
    // A linked device is told that unsent messages are lost, and returns here, so it never gets
    // the line that they go later.
    if (await isSending("end")) words.push(translateText("UNSENT_IS_LOST"));
    return words.join("\n\n");
  }
  // That names what is asked for later.
  if (question === "SIGN_OUT_ALERT_TEXT" && corvelService.get().isPsdChange) {
    words.push(translateText("ACCOUNT_HAS_A_PASSWORD"));
  }
  // Costs come last, each as a paragraph: a question, the password line and one cost make three.
  return [...words, ...(await costsOfLeaving())].join("\n\n");
}

/** `values` are what the question names. */
export async function askToSignOut(question: TextKey, ...values: string[]): Promise<boolean> {
  if (isHeldByCall("CANT_SIGNOUT_DURING_CALL")) return false;
  const isSure = await plainAlerts.ask({
    title: "Yarvo",
    message: await wordsOf(question, values),
    confirmText: translateText("SIGN_OUT"),
    style: "destructive",
  });
  // A call may have come while the question was open.
  return isSure && !isHeldByCall("CANT_SIGNOUT_DURING_CALL");
}
