/** Which preferences and secrets go when a device is cut down to one account. Decides, no more. */
import {
  type Claim,
  type PrefName,
  type SecretName,
  storedPrefs,
  storedSecrets,
} from "@/core/prefs/owners";
import { isRecord, parseJson } from "@/wire/json";

/**
 * Each key ends up in exactly one of the three: listed under a reason, listed for review, or
 * merely counted.
 */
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
  /**
   * Numbers are compared as they stand, so they must be in the form that the keys use.
   */
  keptFriends: ReadonlySet<string>;
  chatIds: ReadonlySet<string>;
}

/**
 * The known accounts tell the number of another account on this device from that of some other
 * person.
 */
export interface KeyContext extends Holdings {
  knownAccounts: ReadonlySet<string>;
}

type Entries = Readonly<Record<string, string>>;
type Verdict = "keep" | "review" | { reason: string };

/**
 * Shorter runs of digits are not taken for the number of an account.
 */
const LONG_NUMBERS = /\d{6,}/g;

/** Names for secrets in the report, where they say more than the name in the code. */
const SECRET_KINDS: Partial<Record<SecretName, string>> = {
  keypair: "key pair",
  oldKeypair: "key pair",
  deviceKeypair: "key pair",
  groupKeys: "group key",
};

function keepIf(isKept: boolean, reason: string): Verdict {
  return isKept ? "keep" : { reason };
}

/**
 * Nothing stored, blank text, a JSON null and a list all count as empty. Of an object, the first
 * field that is set decides: `{"value":"  "}` is empty, `{"path":"a.m4a"}` is not. A value that is
 * no text, such as a number, counts as content, so in doubt the draft is kept.
 */
export function isEmptyDraftValue(stored: string | undefined): boolean {
  if (!stored?.trim()) return true;
  const draft = parseJson(stored);
  if (draft === null || Array.isArray(draft)) return true;
  const text = isRecord(draft) ? (draft.value ?? draft.path ?? draft.originalPath ?? "") : draft;
  return typeof text === "string" && !text.trim();
}

/** A key that nothing declares tells whose it is only by the numbers in it. */
function judgeUndeclared(key: string, kind: string, context: KeyContext): Verdict {
  const numbers: string[] = key.match(LONG_NUMBERS) ?? [];
  // A key without a long number can't be tied to anybody and stays. One that names the staying
  // account stays even if it names another as well.
  if (numbers.length === 0 || numbers.includes(context.account)) return "keep";
  // With 555555555 in the key and no such account known, a person has to decide. If the number is
  // a known account's, the key goes.
  const isAnothers = numbers.some((number) => context.knownAccounts.has(number));
  return isAnothers ? { reason: `${kind} of another account` } : "review";
}

function judgeChatKey(claim: Claim<PrefName>, value: string, context: KeyContext): Verdict {
  const { name, account, chat = "" } = claim;
  const hasChat = context.chatIds.has(chat);
  // Such a switch may also be set for a whole account, whose number then stands for the chat.
  if (!account) {
    return keepIf(hasChat || chat === context.account, "chat setting not for a current chat");
  }
  // The account is checked before the chat, because `chatIds` lists only the chats of the account
  // that stays.
  if (account !== context.account) return { reason: "chat key of another account" };
  if (!hasChat) return { reason: "chat key for a chat that no longer exists" };
  // An empty value also reads as 0 and goes, while text that is no number gives NaN and is kept.
  if (name === "unreadCount") return keepIf(Number(value) !== 0, "unread count is 0");
  const isDraft = name === "draft" || name === "voiceDraft";
  return keepIf(!isDraft || !isEmptyDraftValue(value), "empty draft");
}

function judgePlainKey(key: string, value: string, context: KeyContext): Verdict {
  const claim = storedPrefs.claimOn(key);
  if (!claim) return judgeUndeclared(key, "setting", context);
  const { account, friend = "" } = claim;
  // These are the words that a missing account leaves behind when it is written into a key, as in
  // `<friend>_null`.
  if (account === "null" || account === "undefined") {
    return { reason: "saved with no logged-in user" };
  }
  switch (claim.owner) {
    case "device":
    case "signedIn":
      return "keep";
    case "account":
    case "people":
    case "history":
      return keepIf(account === context.account, "setting of another account");
    case "friend":
      // `keptFriends` speaks for the staying account alone, so a record of another account is
      // sorted out first, even if the same person is a kept friend here.
      if (account !== context.account) return { reason: "friend record of another account" };
      return keepIf(context.keptFriends.has(friend), "friend not in contacts or any conversation");
    case "chat":
      return judgeChatKey(claim, value, context);
  }
}

function judgeSecureKey(key: string, value: string, context: KeyContext): Verdict {
  const claim = storedSecrets.claimOn(key);
  // Such a key is not declared as a secret. It goes only when its draft is empty, and otherwise a
  // person has to look at it.
  if (!claim && key.startsWith("draft_")) {
    return isEmptyDraftValue(value) ? { reason: "empty old encrypted draft" } : "review";
  }
  if (!claim) return judgeUndeclared(key, "secret", context);
  const { name, owner, account, chat = "" } = claim;
  // Has to come before the comparison of accounts: a key of the device need not name one, and
  // would then be taken for another account's.
  if (owner === "device") return "keep";
  if (account !== context.account) {
    return { reason: `${SECRET_KINDS[name] ?? "secret"} of another account` };
  }
  // Only secrets tied to a chat can be left over within the account's own. Its other secrets stay.
  const isLeftOver = owner === "chat" && !context.chatIds.has(chat);
  return keepIf(!isLeftOver, "group key for a chat that no longer exists");
}

/**
 * Sorts the entries by verdict without touching any store, so the same plan can serve for a report
 * or for a removal.
 */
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

/**
 * The two stores are judged by different rules, since a name may be declared in one and unknown in
 * the other.
 */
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
