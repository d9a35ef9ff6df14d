/** How far an erasure of an account goes on this phone. Each takes what the ones before it take. */
export const REACHES = ["chats", "people", "account"] as const;
export type Reach = (typeof REACHES)[number];

/** What an erasure of that reach takes with it, the least first. */
export const reachesUpTo = (reach: Reach): readonly Reach[] =>
  REACHES.slice(0, REACHES.indexOf(reach) + 1);

/**
 * The accounts whose people were erased in this run. Until somebody signs in to one anew, nothing about
 * people is stored for it: an answer may come long after its question.
 */
export const closedAccounts = new Set<string>();
