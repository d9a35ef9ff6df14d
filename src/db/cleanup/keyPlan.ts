/** Which preferences and secrets go when a device is cut down to one account. Decides, no more. */
import { isRecord, parseJson } from "@/wire/json";
import { DB_SECRET_PREFIX } from "../engine/password";

export interface KeyPlan {
  /** The keys to remove, by reason. */
  delete: Record<string, string[]>;
  /** Keys for a person to look at. */
  review: string[];
  keep: number;
}

/** What the account that stays still has. */
export interface Holdings {
  account: string;
  keptFriends: ReadonlySet<string>;
  chatIds: ReadonlySet<string>;
}

export interface KeyContext extends Holdings {
  knownAccounts: ReadonlySet<string>;
}

type Entries = Readonly<Record<string, string>>;
type Verdict = "keep" | "review" | { reason: string };

const CHAT_KEY_KINDS = "lastMessage|chatDetails|unreadCount|draft|voiceDraft";
const OWNERLESS_KEY = new RegExp(`^(?:\\d+|(?:${CHAT_KEY_KINDS})_.+)_(?:null|undefined)$`);
export const CHAT_KEY = new RegExp(`^(${CHAT_KEY_KINDS})_(.+)_(\\d+)$`);
export const FRIEND_KEY = /^(\d+)_(\d+)$/;
const SWITCH_KEY = /^(?:ALLOW_DOWNLOAD|VOICE_SPEAKER_PLAYBACK|VOICE_SPEAKER_BT_OVERRIDE)_(.+)$/;
export const KEY_PAIR = /^(?:old_)?Yarvo_(\d+)_keypair(?:_device)?$/;
const ACCOUNT_SECRET = /^account_(\d+)_/;
export const GROUP_KEY = /^(\d{6,})_(.+)$/;
const LONG_NUMBERS = /\d{6,}/g;

function keepIf(isKept: boolean, reason: string): Verdict {
  return isKept ? "keep" : { reason };
}

export function isEmptyDraftValue(stored: string | undefined): boolean {
  if (!stored?.trim()) return true;
  const draft = parseJson(stored);
  if (draft === null || Array.isArray(draft)) return true;
  const text = isRecord(draft) ? (draft.value ?? draft.path ?? draft.originalPath ?? "") : draft;
  return typeof text === "string" && !text.trim();
}

function judgeChatKey(match: RegExpExecArray, value: string, context: KeyContext): Verdict {
  const [, kind, chatId = "", owner] = match;
  if (owner !== context.account) return { reason: "chat key of another account" };
  if (!context.chatIds.has(chatId)) return { reason: "chat key for a chat that no longer exists" };
  if (kind === "unreadCount") return keepIf(Number(value) !== 0, "unread count is 0");
  const isDraft = kind === "draft" || kind === "voiceDraft";
  return keepIf(!isDraft || !isEmptyDraftValue(value), "empty draft");
}

function judgePlainKey(key: string, value: string, context: KeyContext): Verdict {
  const { account, keptFriends, chatIds, knownAccounts } = context;
  if (OWNERLESS_KEY.test(key)) return { reason: "saved with no logged-in user" };

  const [, friend, friendOf] = FRIEND_KEY.exec(key) ?? [];
  if (friend && friendOf !== account) return { reason: "friend record of another account" };
  if (friend) return keepIf(keptFriends.has(friend), "friend not in contacts or any conversation");

  const chatKey = CHAT_KEY.exec(key);
  if (chatKey) return judgeChatKey(chatKey, value, context);

  const [, target] = SWITCH_KEY.exec(key) ?? [];
  if (target) {
    return keepIf(target === account || chatIds.has(target), "chat setting not for a current chat");
  }

  const numbers: string[] = key.match(LONG_NUMBERS) ?? [];
  if (numbers.length === 0 || numbers.includes(account)) return "keep";
  const isAnothers = numbers.some((number) => knownAccounts.has(number));
  return isAnothers ? { reason: "setting of another account" } : "review";
}

function judgeSecureKey(key: string, value: string, { account, chatIds }: KeyContext): Verdict {
  const [, pairOwner] = KEY_PAIR.exec(key) ?? [];
  if (pairOwner) return keepIf(pairOwner === account, "key pair of another account");

  const [, secretOwner] = ACCOUNT_SECRET.exec(key) ?? [];
  if (secretOwner) return keepIf(secretOwner === account, "secret of another account");

  const [, keyOwner, chatId] = GROUP_KEY.exec(key) ?? [];
  if (chatId && keyOwner !== account) return { reason: "group key of another account" };
  if (chatId) return keepIf(chatIds.has(chatId), "group key for a chat that no longer exists");

  if (key.startsWith(DB_SECRET_PREFIX)) return "keep";
  if (key.startsWith("draft_")) {
    return isEmptyDraftValue(value) ? { reason: "empty old encrypted draft" } : "review";
  }
  return key.match(LONG_NUMBERS) ? "review" : "keep";
}

function planOf(entries: Entries, judge: (key: string, value: string) => Verdict): KeyPlan {
  const plan: KeyPlan = { delete: {}, review: [], keep: 0 };
  for (const [key, value] of Object.entries(entries)) {
    const verdict = judge(key, value);
    if (verdict === "keep") plan.keep += 1;
    else if (verdict === "review") plan.review.push(key);
    else plan.delete[verdict.reason] = [...(plan.delete[verdict.reason] ?? []), key];
  }
  return plan;
}

export function planSingleAccountKeys(
  plain: Entries,
  secure: Entries,
  context: KeyContext,
): Record<"plain" | "secure", KeyPlan> {
  return {
    plain: planOf(plain, (key, value) => judgePlainKey(key, value, context)),
    secure: planOf(secure, (key, value) => judgeSecureKey(key, value, context)),
  };
}
