/** A message that no key opens is asked for at its author's, who sends it once more to whoever asks. */
import * as z from "zod/mini";
import { inBackground } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import type { MessageHandler } from "@/messaging/arrivals/incoming";
import { mayPass } from "@/messaging/outbox/uploads";
import { createRetries } from "@/messaging/retries";
import { sendCopy } from "@/messaging/send/copies";
import { cryptoService, socketService } from "@/transport";
import { EGroupEvents, EGroupTypes, EMsgTypes } from "@/wire/enums";
import { unwrapJson } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { checked, idShape } from "@/wire/socket/shapes";
import { getGroupKey } from "../keys/groupKeys";
import { systemMessage } from "./system";

const MOST_AT_ONCE = 100;
const HOUR_MS = 60 * 60 * 1000;
const TAIL = 24;

const requestShape = z.object({ data: z.array(idShape) });

/** Each message is asked for once in a run of the app, and answered once an hour. */
const askedFor = new Set<string>();
const answeredAt = new Map<string, number>();
/** A member asks again only in his next run of the app, so an answer that fails is repeated. */
const retries = createRetries("Sending a message once more", { isOnlyWay: true });

const idOf = ({ conversationId, user, created }: MessageRecord, account: string) =>
  [account, conversationId, user, created].join(":");

/** Tells two people with different keys apart, and says nothing of the key. */
async function fingerprintOf(groupId: string, account: string): Promise<string> {
  const key = await getGroupKey(groupId, account);
  return key && (await cryptoService.createHash(key)).slice(-TAIL);
}

/** Asks the authors of these messages of one group for them, unless that has been done. */
export async function askAgain(unread: readonly MessageRecord[], account: string): Promise<void> {
  const fresh = unread.filter((row) => !askedFor.has(idOf(row, account)) && row.user !== account);
  const [first] = fresh;
  if (!first) return;
  const groupId = first.conversationId;
  const deliveryData = await fingerprintOf(groupId, account);
  for (const author of new Set(fresh.map(({ user }) => user))) {
    const wanted = fresh.filter(({ user }) => user === author).slice(-MOST_AT_ONCE);
    for (const row of wanted) askedFor.add(idOf(row, account));
    const data = [...new Set(wanted.map(({ created }) => created))];
    const content = JSON.stringify({ data, deliveryData });
    socketService.emitSocketEvent(EGroupEvents.GROUP_CONFIG, {
      type: EGroupTypes.SEND_TO_SPECIFIC_USERS,
      groupId,
      to: [author],
      message: systemMessage(groupId, EMsgTypes.waitingForDelivery, content),
    });
  }
}

/** Only what the server once passed to him: whoever joined later has no claim to what came before. */
async function isOwed(row: MessageRecord | null, member: string): Promise<boolean> {
  if (!row?.isMsgSent || !row.content || row.isDeleted || !hasTrait(row.type, "content")) {
    return false;
  }
  return (await dbService.getRecipientsOf(row)).includes(member);
}

async function sendOnceMore(key: MessageKey, asking: string, account: string): Promise<void> {
  const row = await dbService.getMessagebyCreated(key, account);
  if (!row || !(await isOwed(row, asking))) return;
  const id = `${asking}:${idOf(row, account)}`;
  try {
    await sendCopy(row, [asking]);
    retries.reset(id);
  } catch (error) {
    if (mayPass(error)) {
      retries.schedule(account, id, () => sendOnceMore(key, asking, account));
    }
    throw error;
  }
}

export const answerRequest: MessageHandler = async ({ message, chatId, account }) => {
  const { user: asking, content } = message;
  const request = checked(requestShape, unwrapJson(content));
  const group = await dbService.getConversationsbyId(chatId, account);
  if (!request || !group?.chatContainIDs.includes(asking)) return "done";
  for (const created of new Set(request.data.slice(0, MOST_AT_ONCE))) {
    const key = { conversationId: chatId, created, user: account };
    const row = await dbService.getMessagebyCreated(key, account);
    if (!row || !(await isOwed(row, asking))) continue;
    const id = `${asking}:${idOf(row, account)}`;
    const now = getAccurateTime();
    if (now - (answeredAt.get(id) ?? 0) < HOUR_MS) continue;
    answeredAt.set(id, now);
    inBackground("Sending a message once more", sendOnceMore(key, asking, account));
  }
  return "done";
};
