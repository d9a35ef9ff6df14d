/** Erasures that are made here. Each is stamped once, and stored with the events that tell of it. */
import { requireCurrentUser } from "@/core/account";
import { UNSENT_WORDS } from "@/core/chats/drafts";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { commitAndTell, socketService } from "@/transport";
import { createChatID, partnerInChat } from "@/wire/chatId";
import { EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import { assertSignedIn } from "../../friends/store";
import { controlEnvelope } from "../../outbox/envelope";
import { sendEventually } from "../../outbox/handOver";
import { controlMessage } from "../../telling/controlMessage";
import { controlPorts } from "../ports";
import { applyErasure } from "./erased";

/** Has the partner empty the chat; with `isTerminate` he also drops the contact. */
export function addConversationDeleteMessage(
  chatId: string,
  to: string,
  isTerminate = false,
  upTo = getUniqueMessageTime(),
): Promise<unknown> {
  const message = controlMessage({
    type: EMsgTypes.conversationDeleted,
    chatId,
    content: isTerminate ? "true" : "",
    created: String(upTo),
  });
  const metaData = JSON.stringify({ conversationId: chatId });
  const envelope = controlEnvelope(to, { ...message, metaData });
  const notice = { ...envelope, isNotificationEnabled: true, remaingTodaySmsCount: null };
  return sendEventually(notice);
}

/** A running call has no notice in the chat yet. That will stand where the call began, and goes with the chat. */
async function lastExchangeIn(chatId: string, account: string): Promise<number> {
  const stored = await dbService.getLastExchange(account, chatId);
  return Math.max(stored, controlPorts.talkedSince(partnerInChat(chatId, account) ?? ""));
}

interface Reach {
  isForEveryone: boolean;
  /** Emits further events, which join the same commit. */
  alsoTell?(partner: string, upTo: number): void;
}

async function erase(chatId: string, { isForEveryone, alsoTell }: Reach): Promise<void> {
  const from = requireCurrentUser();
  const partner = partnerInChat(chatId, from);
  const seenUpTo = isForEveryone ? undefined : await lastExchangeIn(chatId, from);
  const had = isForEveryone ? undefined : await dbService.getNewestHad(from, chatId);
  const upTo = await dbService.stampErasure(from, chatId);
  assertSignedIn(from);
  const written = UNSENT_WORDS.map((name) => prefs[name].of(chatId, from))
    .filter((draft) => draft.isStored())
    .map((draft) => ({ draft, words: draft.get() }));
  // The drafts go first, so that no kill leaves them behind.
  for (const { draft } of written) draft.remove();
  const erasing = commitAndTell(
    () => applyErasure(chatId, { upTo, seenUpTo, had }, from),
    () => {
      if (!partner) return;
      const type = isForEveryone ? EConvoType.DELETEFOREVEYONE : EConvoType.DELETE_FOR_ME;
      const event = {
        type,
        conversation: { chatId },
        from,
        to: isForEveryone ? partner : from,
        upTo,
        keptOutUpTo: seenUpTo,
        had,
      };
      socketService.emitSocketEvent(EScoketEvents.convoConfig, event);
      alsoTell?.(partner, upTo);
    },
  );
  await erasing.catch((error: unknown) => {
    // Somebody may have written on meanwhile.
    for (const { draft, words } of written) if (!draft.isStored()) draft.set(words);
    throw error;
  });
}

/** Erases the chat here and on the account's other devices. Works offline, like the next function. */
export function eraseChatForMe(chatId: string): Promise<void> {
  return erase(chatId, { isForEveryone: false });
}

/** Without `notify` the partner gets no notice, as when the account no longer exists. */
export function eraseChatForEveryone(chatId: string, { notify = true } = {}): Promise<void> {
  return erase(chatId, {
    isForEveryone: true,
    alsoTell(partner, upTo) {
      if (!notify) return;
      inBackground(
        "Telling of an erasure",
        addConversationDeleteMessage(chatId, partner, false, upTo),
      );
    },
  });
}

/** Resolves once the server has both events. After a `DeadlineError` they still go out later. */
export async function deleteChatForEveryOne(
  { userNumber }: Pick<FriendProfile, "userNumber">,
  { notify = false, skip = false } = {},
): Promise<void> {
  if (skip) return;
  const chatId = createChatID(requireCurrentUser(), userNumber);
  let told: Promise<unknown> | undefined;
  await erase(chatId, {
    isForEveryone: true,
    alsoTell(partner, upTo) {
      told = addConversationDeleteMessage(chatId, partner, notify, upTo);
      // If the commit fails, nobody comes to wait for these events.
      inBackground("Telling of an erasure", told);
    },
  });
  await told;
}
