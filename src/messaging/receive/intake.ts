/** The one road of a chat's messages, be it one that has just come or all that waited for a month. */
import { currentUserNumber } from "@/core/account";
import { logFailure, writeLogToFile } from "@/core/debugLog";
import { dbService } from "@/db";
import { isCopiedToOwnDevices } from "@/wire/messageTypes";
import type { WireMessage } from "@/wire/socket/chatConfig";
import type {
  Arrival,
  ContentRule,
  ControlRule,
  Incoming,
  Outcome,
  Road,
  Source,
} from "../arrivals/incoming";
import { type Content, type Fate, storeContent } from "./content/store";
import { isPoisoned } from "./poison";

/** So many messages share a commit. Larger ones gain nothing, and make the screens' reads wait. */
const MAX_STRETCH = 250;

type Step = { stretch: Content[] } | { incoming: Incoming; rule: ControlRule };

const REFUSED: ContentRule = { decode: async () => "unreadable" };

/** Neighbouring content is one step; every control message is a step of its own, in its place. */
function stepsOf(arrivals: readonly Arrival[], source: Source, road: Road): Step[] {
  const steps: Step[] = [];
  for (const arrival of arrivals) {
    const incoming = { ...arrival, source, road };
    const rule = source.ruleFor(arrival.message.type);
    // A stranger may write, but has no say in the chat until his request is accepted.
    if (rule && "handle" in rule && road !== "request") {
      steps.push({ incoming, rule });
      continue;
    }
    const content = { incoming, rule: rule && "decode" in rule ? rule : REFUSED };
    const last = steps.at(-1);
    if (last && "stretch" in last && last.stretch.length < MAX_STRETCH) last.stretch.push(content);
    else steps.push({ stretch: [content] });
  }
  return steps;
}

/**
 * If a chat is erased while a live message is on its way, the message still changes the chat, and
 * only its line is gone. A message that waited on the server needn't: the server's list of chats
 * has brought its change too.
 */
async function wasObeyed({ message, account, road }: Incoming): Promise<boolean> {
  return road === "live"
    ? (await dbService.getMessagebyCreated(message, account)) !== null
    : dbService.isMessageKnown(message, account);
}

async function obey(incoming: Incoming, rule: ControlRule): Promise<Outcome> {
  const { message, account, isOwnCopy } = incoming;
  writeLogToFile(`Message received ${message.type} ${message.created}`);
  if (isOwnCopy && !rule.takesOwnCopy && !isCopiedToOwnDevices(message.type)) return "done";
  try {
    if (rule.leavesRow && (await wasObeyed(incoming))) return "done";
    if (rule.actsOnce && (await dbService.isMessageMarked(message, account))) return "done";
    const outcome = await rule.handle(incoming);
    if (rule.actsOnce && outcome === "done") await dbService.markMessageKnown(message, account);
    return outcome;
  } catch (error) {
    logFailure(`Taking in ${message.type} ${message.created}`, error);
    return isPoisoned(error) ? "done" : "keep";
  }
}

/**
 * Takes in messages of one chat in the given order, whoever wrote them. The server keeps each until
 * it is stored. If content can't be stored this rejects and all later messages wait too: an edit or
 * a delete must not run ahead of its message.
 */
export async function takeIn(
  arrivals: readonly Arrival[],
  source: Source,
  road: Road,
): Promise<void> {
  const account = arrivals[0]?.account;
  const isSignedIn = () => currentUserNumber() === account;
  const delivered: WireMessage[] = [];

  function settle({ message, isOwnCopy }: Arrival, fate: Fate | undefined): void {
    const isHere = fate === "stored" || fate === "known";
    // What couldn't be read live gets a second try with the next batch, and no third.
    if (isHere || (fate === "unreadable" && road === "batch")) source.acknowledge(message);
    if (isOwnCopy) return;
    if (fate === "unreadable") source.reportUnreadable(message);
    if (isHere) delivered.push(message);
  }

  try {
    for (const step of stepsOf(arrivals, source, road)) {
      if (!isSignedIn()) return;
      if ("stretch" in step) {
        const fates = await storeContent(step.stretch);
        if (!isSignedIn()) return;
        for (const [index, { incoming }] of step.stretch.entries()) settle(incoming, fates[index]);
      } else {
        const outcome = await obey(step.incoming, step.rule);
        if (outcome === "done" && isSignedIn()) source.acknowledge(step.incoming.message);
      }
    }
  } finally {
    if (delivered.length > 0 && isSignedIn()) source.reportDelivered(delivered);
  }
}
