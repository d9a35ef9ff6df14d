/*
 * Sends one recorded voice message to a person from outside their chat. The person becomes a
 * target, the refusals are asked, the chat's timer is read, and only then is the message stored.
 * What follows the storing, such as the sound, happens only on success. A refusal or a failure
 * ends in an alert and the answer false.
 */
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { watchAccount } from "@/core/async/lateReplies";
import { inBackground } from "@/core/debugLog";
import { explainTransfer } from "@/messaging/files/failures";
import { type MediaToSend, sendMedia } from "@/messaging/media/send";
import { playOutGoingSound } from "@/services/device/sounds";
import { EMsgTypes } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import { recordTimerOf } from "../message/voiceTimes";
import { lifetimeOf, noteAsMyLast } from "../session/sending";
import { refusalOfVoice } from "../session/voiceRefusal";
import { timerOf } from "./forward/texts";
import { acceptRequestOf } from "./targets/acceptRequest";
import { refusalOf } from "./targets/refusal";
import { personTarget } from "./targets/target";

export interface Recorded {
  /** The message gets a copy. */
  path: string;
  seconds: number;
  /** Is told the message's `created` right before that is stored. */
  onStoring?: MediaToSend["onStoring"];
}

/**
 * Sends a recording under the rules and the timer of the person's chat, without opening it. False
 * when nothing was stored, and the person knows why.
 */
export async function sendVoiceTo(friend: FriendProfile, recorded: Recorded): Promise<boolean> {
  const target = personTarget(friend);
  // Taken before the first wait, so that the check after the waits can tell whether the account
  // has changed meanwhile.
  const isSameAccount = watchAccount();
  const voice = {
    type: EMsgTypes.voice,
    paths: [recorded.path],
    isShared: true,
    imageMetaData: { voiceDuration: recordTimerOf(recorded.seconds) },
    metaData: { isVoiceAltered: false },
    onStoring: recorded.onStoring,
  };
  try {
    // The refusal for voice is asked first; the one that has to be awaited is asked only when that
    // gives null or undefined.
    const refusal = refusalOfVoice(friend) ?? (await refusalOf(target));
    if (refusal) {
      alertService.show(refusal);
      return false;
    }
    const disappearsAfter = lifetimeOf(voice, await timerOf(target));
    // Has to stand after the last wait before the sending: an account that changed during the
    // waits ends here, with nothing stored.
    if (!isSameAccount()) return false;
    const { message } = await sendMedia({ ...voice, chatId: target.chatId, disappearsAfter });
    acceptRequestOf(target);
    playOutGoingSound();
    // Not awaited: the message is stored by now, and a rejection here must not reach the `catch`
    // and turn the answer into false.
    inBackground("Following a sent message", noteAsMyLast(message));
    return true;
  } catch (error) {
    alertFailure("Storing a message", error, explainTransfer(error));
    return false;
  }
}
