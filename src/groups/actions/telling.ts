/** How this phone changes a group: the change and the events that tell of it are one commit. */
import { isRefused, refusalIn } from "@/api/errors";
import { requireCurrentUser } from "@/core/account";
import { DeadlineError, withDeadline } from "@/core/async/deadline";
import { inBackground, tolerate } from "@/core/debugLog";
import { isSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import { inChatOrder } from "@/messaging/arrivals/order";
import { differences } from "@/messaging/chats/updateChat";
import { sayRefused } from "@/messaging/send/refused";
import { commitAndTell, endWithAccount, socketService } from "@/transport";
import { EGroupEvents, EGroupTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { GroupConfigRequest } from "@/wire/socket/groups";
import { isAccepted, isOverruled } from "@/wire/socket/replies";
import { type Banner, bannersFor, storeBanners } from "../record/banners";
import { fieldsOfRequest } from "../record/changes";
import { refreshGroup, storeGroupFields } from "../record/groups";
import type { Fields } from "../record/lists";
import { pushFields } from "../send/push";

export const ANSWER_DEADLINE_MS = 15_000;

export interface OwnGroup {
  account: string;
  group: ConversationRecord;
}

export async function requireGroup(groupId: string): Promise<OwnGroup> {
  const account = requireCurrentUser();
  const group = await dbService.getConversationsbyId(groupId, account);
  if (!group?.isGroup) throw new ExpectedError("The group is gone");
  return { account, group };
}

/** Asks now or not at all, and rejects with the server's refusal. */
export async function askOfServer(eventName: string, question: object): Promise<unknown> {
  const reply = await socketService.askServer(eventName, question);
  if (!isAccepted(reply)) throw refusalIn(reply);
  return reply;
}

/** Undoes a refused change, by taking over what the server has. */
async function agreed(
  answers: readonly Promise<unknown>[],
  { account, group: { chatId } }: OwnGroup,
): Promise<void> {
  const refused = (await Promise.all(answers)).filter((reply) => !isAccepted(reply));
  if (refused.length === 0) return;
  await tolerate("Undoing what was refused", refreshGroup(chatId, account));
  const refusal = refused.find((reply) => !isOverruled(reply));
  if (refusal) throw refusalIn(refusal);
}

/**
 * Resolves once the server agrees. Without a line, or one too slow, it resolves too: the events stay
 * until the server has them, and `answer` goes on undoing what it refuses.
 */
export async function awaitAgreement(
  { account, group: { chatId: groupId } }: OwnGroup,
  answer: Promise<void>,
  isErasure = false,
): Promise<void> {
  const followLater = () =>
    inBackground(
      "Changing a group",
      answer.catch((error: unknown) => {
        if (!isRefused(error)) throw error;
        return sayRefused({ groupId, isErasure }, account);
      }),
    );
  if (!isSocketConnected()) return followLater();
  try {
    await endWithAccount(withDeadline(answer, ANSWER_DEADLINE_MS, "The server's answer"));
  } catch (error) {
    if (!(error instanceof DeadlineError)) throw error;
    followLater();
  }
}

/**
 * Others may have changed the same before the server came to this, or have left it nothing to do. Once their
 * news have been taken in, only the server knows what holds.
 */
async function settleWithOthers(
  request: GroupConfigRequest,
  { account, group: { chatId } }: OwnGroup,
): Promise<void> {
  await inChatOrder(chatId, async () => {
    const group = await dbService.getConversationsbyId(chatId, account);
    if (!group) return;
    const fields = fieldsOfRequest(request, group, account);
    const names = Object.keys(fields) as (keyof Fields)[];
    const isOvertaken = Object.keys(differences(group, fields, names)).length > 0;
    if (isOvertaken) await refreshGroup(chatId, account);
  });
}

/** The notification for members who aren't connected. Most requests have none. */
function pushFor(request: GroupConfigRequest, { account, group }: OwnGroup): object | undefined {
  const type = "message" in request ? request.message.type : request.type;
  const isPushed = type === EGroupTypes.INVITE_USER_AS_ADMIN;
  const created = "message" in request ? request.message.created : "";
  return isPushed ? pushFields(group, { type, created, user: account }) : undefined;
}

/** Emits the requests, and gives the answer to them all. To be called within a commit. */
export function emitRequests(
  own: OwnGroup,
  requests: readonly GroupConfigRequest[],
): Promise<void> {
  const answers = requests.map((request) => {
    const event = { from: own.account, ...request, ...pushFor(request, own) };
    return new Promise((resolve) =>
      socketService.emitSocketEvent(EGroupEvents.GROUP_CONFIG, event, (reply) => {
        if (isAccepted(reply)) inBackground("Changing a group", settleWithOthers(request, own));
        resolve(reply);
      }),
    );
  });
  return agreed(answers, own);
}

interface Line {
  type: EGroupTypes;
  /** Whom the line is about; the account itself unless given. */
  about?: readonly string[];
  /** When the message was created by which the others learn of the change. */
  created?: string;
}

function linesOf({ about, ...line }: Line, { account, group: { chatId } }: OwnGroup): Banner[] {
  return bannersFor({ ...line, chatId, user: account }, about ?? [account]);
}

/** Makes the change that the requests mean here, with its line in the chat, and tells the server. */
export async function changeGroup(
  own: OwnGroup,
  requests: readonly GroupConfigRequest[],
  line?: Line,
): Promise<void> {
  const { account, group } = own;
  const fields: Fields = {};
  for (const request of requests) {
    Object.assign(fields, fieldsOfRequest(request, { ...group, ...fields }, account));
  }
  const lines = line ? linesOf(line, own) : [];
  let answer: Promise<void> | undefined;
  await commitAndTell(
    () => Promise.all([storeGroupFields(group, fields, account), storeBanners(lines, account)]),
    () => {
      answer = emitRequests(own, requests);
    },
    {
      ifRefused: {
        groupId: group.chatId,
        lines: lines.flatMap(({ created }) => created ?? []),
        isErasure: false,
      },
    },
  );
  if (answer) await awaitAgreement(own, answer);
}
