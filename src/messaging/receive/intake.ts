/** The one road of a chat's messages, be it one that has just come or all that waited for a month. */
import { currentUserNumber } from "@/core/account";
import { logFailure, writeLogToFile } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { dbService } from "@/db";
import { EMsgTypes } from "@/wire/enums";
import type { FriendRecord } from "@/wire/records/friend";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { deleteMessageWithSocket, deletePrivacyMessage } from "../send/serverDeletes";
import type { Arrival } from "./arrival";
import type { Decoder } from "./content/decoders";
import { type Fate, storeContent } from "./content/store";
import { emitDeliveryMessage, takesReport } from "./deliveryReports";
import { type ControlRule, ruleFor } from "./handlers";
import type { Incoming, Outcome, Road } from "./incoming";

/** So many messages share a commit. Larger ones gain nothing, and make the screens' reads wait. */
const MAX_STRETCH = 250;

type Step =
  { stretch: { arrival: Arrival; decode: Decoder }[] } | { arrival: Arrival; rule: ControlRule };

const refuse: Decoder = async () => "unreadable";

/** Neighbouring content is one step; every control message is a step of its own, in its place. */
function stepsOf(arrivals: readonly Arrival[], road: Road): Step[] {
  const steps: Step[] = [];
  for (const arrival of arrivals) {
    const rule = ruleFor(arrival.message.type);
    // A stranger may write, but has no say in the chat until his request is accepted.
    if (rule && "handle" in rule && road !== "request") {
      steps.push({ arrival, rule });
      continue;
    }
    const content = { arrival, decode: rule && "decode" in rule ? rule.decode : refuse };
    const last = steps.at(-1);
    if (last && "stretch" in last && last.stretch.length < MAX_STRETCH) last.stretch.push(content);
    else steps.push({ stretch: [content] });
  }
  return steps;
}

export function releaseMessage(message: WireMessage): void {
  writeLogToFile(`Deleting Message ${message.type} ${message.created}`);
  // One such message serves all the sender's friends, and goes when the last has it.
  const isShared = message.type === EMsgTypes.userPrivacy && message.remainingDeliveredTo;
  if (isShared) deletePrivacyMessage(message.created);
  else deleteMessageWithSocket(message.created, message.conversationId);
}

/** What couldn't be read live gets a second try with the next batch, and no third. */
function outcomeOf(fate: Fate | undefined, road: Road): Outcome {
  if (fate === "unreadable") return road === "batch" ? "done" : "keep";
  return fate === "stored" || fate === "alreadyStored" ? "done" : "keep";
}

async function obey(incoming: Incoming, rule: ControlRule): Promise<Outcome> {
  const { message, account, isOwnCopy } = incoming;
  writeLogToFile(`Message received ${message.type} ${message.created}`);
  if (isOwnCopy && !rule.takesOwnCopy) return "done";
  try {
    if (rule.leavesRow && (await dbService.getMessagebyCreated(message, account))) return "done";
    return await rule.handle(incoming);
  } catch (error) {
    logFailure(`Taking in ${message.type} ${message.created}`, error);
    return "keep";
  }
}

/**
 * Takes in messages of one chat in the given order. Each leaves the server only once it is stored,
 * and the newest is reported as delivered, which covers those before it. When content can't be stored
 * this rejects and the rest waits too: an edit or a delete must not run ahead of its message.
 */
export async function takeIn(
  arrivals: readonly Arrival[],
  sender: FriendRecord,
  road: Road,
): Promise<void> {
  const account = arrivals[0]?.account;
  const isSignedIn = () => currentUserNumber() === account;
  // A copy, so that the key which fits the older messages outlasts a refetch for the newer ones.
  let friend = { ...sender };
  let newest: WireMessage | undefined;

  function settle({ message, isOwnCopy }: Arrival, fate: Fate | undefined): void {
    if (outcomeOf(fate, road) === "done") releaseMessage(message);
    if (isOwnCopy || !takesReport(message.type)) return;
    if (fate === "unreadable") emitDeliveryMessage(message, true);
    const isHere = fate === "stored" || fate === "alreadyStored";
    if (isHere && Number(message.created) >= Number(newest?.created ?? 0)) newest = message;
  }

  try {
    for (const step of stepsOf(arrivals, road)) {
      if (!isSignedIn()) return;
      if ("stretch" in step) {
        const fates = await storeContent(
          step.stretch.map(({ arrival, decode }) => ({
            incoming: { ...arrival, friend, road },
            decode,
          })),
        );
        if (!isSignedIn()) return;
        for (const [index, { arrival }] of step.stretch.entries()) settle(arrival, fates[index]);
        continue;
      }

      const { arrival, rule } = step;
      const outcome = await obey({ ...arrival, friend, road }, rule);
      if (outcome === "done" && isSignedIn()) releaseMessage(arrival.message);
      if (rule.changesFriend) {
        const changed = await dbService.getFriendByNumber(friend.userNumber, account);
        friend = { ...friend, ...changed, secretKey: friend.secretKey };
      }
    }
  } finally {
    if (newest && isSignedIn() && !isSpecialNumber(newest.user)) emitDeliveryMessage(newest, false);
  }
}
