/** Whom the picker offers before anybody is searched for, and whom a search finds. */
import { useEffect, useState } from "react";
import { matching } from "@/contacts/list/search";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { dbService } from "@/db";
import { lookUpNumber } from "@/services/contacts/lookUp";
import { partnerInChat } from "@/wire/chatId";
import { isUserNumber, latinDigits } from "@/wire/numbers";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";

/**
 * Applies to recent partners; favorites are all offered.
 */
const MOST_RECENT = 5;
const LOOKED_UP_AFTER_MS = 500;

export interface Suggestions {
  recent: readonly FriendProfile[];
  favorites: readonly FriendProfile[];
}

const NOBODY: Suggestions = { recent: [], favorites: [] };

/**
 * Turns chats into people, in the order of the chats. Chats without a partner, one's own number
 * and special numbers fall out, a repeated number counts once, and a number without a stored
 * profile adds nothing.
 */
function partnersOf(chats: readonly ChatDetails[]): FriendProfile[] {
  const me = currentUserNumber();
  const numbers = chats.map(({ chatId }) => partnerInChat(chatId, me));
  const others = numbers.filter((it) => it && it !== me && !isSpecialNumber(it, true));
  return [...new Set(others)].flatMap((it) => dbService.getFriendInPreferences(it ?? "") ?? []);
}

async function readSuggestions(): Promise<Suggestions> {
  const [chats, favorites] = await Promise.all([
    dbService.getChatsAndGroups(),
    dbService.getFavoriteConversations(),
  ]);
  // Cut after the sorting out, so chats that yield nobody take no place: of eight chats with two
  // such, the first five of six people remain.
  return { recent: partnersOf(chats).slice(0, MOST_RECENT), favorites: partnersOf(favorites) };
}

export function useSuggestions(): Suggestions {
  const [found, setFound] = useState(NOBODY);
  useEffect(() => {
    // Asked once, on mounting; while it holds, nothing is read and both lists stay empty.
    if (isConcealing()) return;
    inBackground("Reading who is near", readSuggestions().then(setFound));
  }, []);
  return found;
}

/**
 * The first of several profiles with one number stays, and a Map keeps the order in which they
 * came.
 */
function distinct(people: readonly FriendProfile[]): FriendProfile[] {
  const known = new Map<string, FriendProfile>();
  for (const person of people) {
    if (!known.has(person.userNumber)) known.set(person.userNumber, person);
  }
  return [...known.values()];
}

/**
 * The people who match; for a whole number that nobody here has, the person whom the server knows
 * by it.
 */
export function usePeopleSearch(text: string, people: readonly FriendProfile[]): FriendProfile[] {
  const [found, setFound] = useState<FriendProfile | null>(null);
  const matches = matching(distinct(people), text);
  // Spaces within a number don't matter: "100 000 001" becomes "100000001".
  const typed = latinDigits(text).replaceAll(/\s/g, "");
  // One's own number is never looked up, nor is one that already has a match.
  const isUnknown = matches.length === 0 && isUserNumber(typed) && typed !== currentUserNumber();

  useEffect(() => {
    if (!isUnknown) return;
    let isWanted = true;
    // Every change of the number restarts the wait, so a number typed in one go costs one request.
    const timer = setTimeout(async () => {
      const result = await lookUpNumber(typed);
      // Clearing the timer can't recall a request already sent, so its late answer is dropped
      // here.
      if (!isWanted) return;
      setFound(result.found ?? null);
      // An unknown number needs no alert, as the empty result shows it; other failures are told.
      if (!result.found && result.reason !== "unknown") alertService.show(result.text);
    }, LOOKED_UP_AFTER_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [isUnknown, typed]);

  // The last person found stays in state while a new number is typed, so the number is compared
  // before he is shown.
  return isUnknown && found?.userNumber === typed ? [found] : matches;
}
