/** What the system says of a call that rings in an app at which nobody looks. The server, which finds that connected, sends no push. */
import { currentUserNumber } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { allOf } from "@/core/events";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { isToldOutside, notifyOutside, wayToChat } from "@/messaging/control/notices/hidden";
import { PUSH_WORDS } from "@/messaging/control/notices/words";
import { createChatID } from "@/messaging/friends/lookup";
import type { CallPush } from "@/wire/push";
import { wantsToHearOfCalls } from "@/wire/wishes";

export interface HeardCall {
  id: string;
  from: string;
  isAudio: boolean;
}

/** By call: its end comes after its ringing. */
const inTurn = createKeyedQueue();

const isTold = () => isToldOutside() && wantsToHearOfCalls(corvelService.get());
const flagOf = (isAudio: boolean) => (isAudio ? "true" : "false");

/** Says so for as long as it rings, whenever the app is left. What is returned ends that, and takes back what a push has said. */
export function tellOfRinging({ id, from, isAudio }: HeardCall): () => void {
  const push: CallPush = {
    type: "call",
    to: currentUserNumber(),
    id,
    from,
    isAudioCall: flagOf(isAudio),
    dateAdded: String(getAccurateTime()),
    callerName: "",
    caller: "",
    pushToken: "",
  };
  const words = PUSH_WORDS[isAudio ? "AudioCall" : "VideoCall"];
  let isOver = false;
  function look(): void {
    if (isOver || !isTold()) return;
    inBackground(
      "Telling of a call",
      inTurn(id, async () => isOver || notifyOutside(() => push, words)),
    );
  }
  const stop = allOf(device.appState.onChange(look), device.attention.onChange(look));
  look();
  return () => {
    isOver = true;
    stop();
    const takenBack = inTurn(id, () => device.notifications.takeBack(id));
    inBackground("Taking back that somebody calls", takenBack);
  };
}

export function tellOfMissedCall({ id, from, isAudio }: HeardCall): void {
  if (!isTold()) return;
  const [account, chatId] = [currentUserNumber(), createChatID(from)];
  const call = { type: "callOver", id, isAudioCall: flagOf(isAudio), isMissed: "true" } as const;
  const describe = async () => ({ ...call, ...(await wayToChat(account, chatId)) });
  const words = PUSH_WORDS[isAudio ? "missedAudioCall" : "missedVideoCall"];
  inBackground(
    "Telling of a missed call",
    inTurn(id, () => notifyOutside(describe, words)),
  );
}
