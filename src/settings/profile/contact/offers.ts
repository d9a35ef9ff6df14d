/** What a profile offers to do, by who the person is and how the two stand. */
import {
  ifTechSupport,
  ifTechSupportWithLimitedActions,
  isSpecialNumber,
} from "@/core/helpers/people";

export type ContactKind = "self" | "official" | "support" | "person";

export function contactKindOf(userNumber: string, me: string): ContactKind {
  if (userNumber === me) return "self";
  if (isSpecialNumber(userNumber)) return "official";
  return ifTechSupport(userNumber) ? "support" : "person";
}

export function sendsUpdates(userNumber: string): boolean {
  return isSpecialNumber(userNumber) && !ifTechSupportWithLimitedActions(userNumber);
}

export interface ProfileFacts {
  kind: ContactKind;
  /** In the contacts, be it only under the bare number. */
  isInMyContacts: boolean;
  isNamed: boolean;
  /** There is a chat, which is where its settings are kept. */
  hasChat: boolean;
  isFromChat: boolean;
  /** A screenshot has locked one of the two out of the chat. */
  isLocked: boolean;
  /** The chat can't be read now: for that lock, or for an offline lock without a connection. */
  isClosed: boolean;
}

/** What a profile has to offer. */
export function offersOf(facts: ProfileFacts) {
  const { kind, isInMyContacts, isNamed, hasChat, isFromChat, isLocked, isClosed } = facts;
  const isPerson = kind === "person";
  const isOfficial = kind === "official";
  const isOurs = isOfficial || kind === "support";
  return {
    shortcuts: (isPerson || kind === "support") && !isLocked,
    search: isFromChat && !isClosed,
    caution: isOurs,
    rename: isInMyContacts && !isOurs && kind !== "self",
    favorite: isPerson && isInMyContacts,
    adding: isPerson && !isNamed,
    offlineLock: hasChat && !isOurs,
    theme: hasChat && !isOfficial,
    contactUs: isOfficial,
    sharing: isPerson,
    voiceFilter: isPerson && hasChat,
    blockUponScreenshot: isPerson,
    verification: hasChat && !isOfficial && kind !== "self",
    mute: kind !== "self" && hasChat,
    erasing: kind !== "self" && isFromChat,
    /** Terminating, blocking and reporting. */
    parting: isPerson,
    clearing: isPerson && hasChat,
    deletion: isPerson && isInMyContacts,
  };
}

export type ProfileOffers = ReturnType<typeof offersOf>;
