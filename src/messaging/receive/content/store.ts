/*
 * Turns received messages into stored rows and gives back one fate for each, in the order they
 * came. Decoding runs side by side, the drafts go to the database in a single call, and only rows
 * that were newly stored get follow-up work such as downloads and announcements. An error that
 * counts as poisoned sends the batch through again one message at a time, so that one bad message
 * doesn't cost its neighbours their place.
 */
import { currentUserNumber } from "@/core/account";
import { logFailure, writeLogToFile } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { dbService } from "@/db";
import { EMsgTypes } from "@/wire/enums";
import { isOn } from "@/wire/json";
import { type MessageDraft, mediaPathsOf } from "@/wire/records/message";
import { tombstoneOf } from "../../arrivals/draft";
import type { ContentRule, Decoded, Incoming } from "../../arrivals/incoming";
import { stickerEngine } from "../../engines";
import { announceMessage, signalNewMessages } from "../announce";
import { isPoisoned } from "../poison";

/** What became of a message with content. */
export type Fate = "stored" | Exclude<Decoded, MessageDraft>;

export interface Content {
  incoming: Incoming;
  rule: ContentRule;
}

interface Stored extends Content {
  draft: MessageDraft;
}

async function decodeContent({ incoming, rule }: Content): Promise<Decoded> {
  const { type, created, isDeleted } = incoming.message;
  writeLogToFile(`Message received ${type} ${created}`);
  // A deleted message becomes a tombstone without its rule's decoder being run.
  return isOn(isDeleted) ? tombstoneOf(incoming) : rule.decode(incoming);
}

/** Stickers and the official accounts' media come without being asked for. */
function downloadsByItself(draft: MessageDraft): boolean {
  if (draft.isMsgDeleted || draft.isDecryptionFailed) return false;
  if (draft.type === EMsgTypes.sticker) return true;
  return mediaPathsOf(draft).length > 0 && isSpecialNumber(draft.user);
}

async function followUp({ incoming, rule, draft }: Stored): Promise<void> {
  const { account, isOwnCopy } = incoming;
  if (isOwnCopy) {
    await dbService.updateOnlyOneMessageByCreated(draft, account);
    await rule.afterStoringOwnCopy?.(incoming);
  } else {
    await rule.afterStoring?.(incoming);
  }
  // The account may have changed during the awaits above. The row stays stored, but nothing is
  // downloaded or announced for an account that is no longer current.
  if (account !== currentUserNumber()) return;

  if (downloadsByItself(draft)) {
    stickerEngine.tell("Downloading a medium", (stickers) =>
      stickers.downloadMarketingMediaandUpdateMessage(draft),
    );
  }
  announceMessage(incoming, draft);
}

/** What had failed was sent again on another of the account's devices, and stands at the end of the chat there. */
async function followResent({ message, account, chatId }: Incoming): Promise<void> {
  if (!(await dbService.followResent(message, account))) return;
  await dbService.setLastMessageOnMessageDelete(chatId, account);
}

async function storeTogether(contents: readonly Content[]): Promise<Fate[]> {
  const decoded = await Promise.all(contents.map(decodeContent));
  const readable = contents.flatMap((content, index): Stored[] => {
    // `decoded` keeps the order of `contents`, so the index pairs a draft with its message. Plain
    // words such as "known" drop out here.
    const draft = decoded[index];
    return typeof draft === "object" ? [{ ...content, draft }] : [];
  });

  // Starts with the whole batch and loses what is newly stored. Of three messages with one fresh,
  // two remain, whether unreadable, known or refused as duplicates.
  const repeated = new Set(contents.map(({ incoming }) => incoming));
  const first = readable[0]?.incoming;
  if (first) {
    const drafts = readable.map(({ draft }) => draft);
    const results = await dbService.addMessages(drafts, { account: first.account });
    // `results` runs parallel to `readable`, not to `contents`, which may be longer.
    const fresh = readable.filter((_, index) => results[index] === "stored");
    for (const { incoming } of fresh) repeated.delete(incoming);
    await Promise.all(fresh.map(followUp));
    const ownCopies = fresh.filter(({ incoming }) => incoming.isOwnCopy);
    if (ownCopies.length > 0) {
      await first.source.noteOwnCopies?.(ownCopies.map(({ incoming }) => incoming.message));
    }
    signalNewMessages(first);
  }
  await Promise.all([...repeated].filter(({ isOwnCopy }) => isOwnCopy).map(followResent));
  return decoded.map((result) => (typeof result === "object" ? "stored" : result));
}

/**
 * Decodes neighbouring messages of one chat side by side and stores them in one commit, which is what
 * lets a month's worth arrive in seconds. Rejects when they couldn't be stored now but may be later.
 */
export async function storeContent(contents: readonly Content[]): Promise<Fate[]> {
  try {
    return await storeTogether(contents);
  } catch (error) {
    // Other errors go to the caller with no fate given, so the messages can be tried again later.
    if (!isPoisoned(error)) throw error;
    if (contents.length === 1) {
      logFailure("Reading a message", error);
      return ["unreadable"];
    }
    const fates: Fate[] = [];
    // One after another, which keeps the chat's order. A single message ends in the branch above,
    // so this goes just one level deeper.
    for (const content of contents) fates.push(...(await storeContent([content])));
    return fates;
  }
}
