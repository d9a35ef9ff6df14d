import { dbService } from "@/db";

export interface CountedGuess {
  /** The wrong attempts on record, this one included. */
  wrongCount: number;
  /** For a guess that turned out right, or could not be decided. */
  takeBack(): Promise<void>;
}

/**
 * Counts a guess at a PIN or password as wrong before it is looked at. So neither a full disk nor
 * killing the app at the right moment buys a free one: when this rejects, the guess isn't judged.
 */
export async function countGuess(userNumber: string, firstCount: number): Promise<CountedGuess> {
  const before = await dbService.getLockedAccount(userNumber);
  const after = await dbService.addLockedAccount({ userNumber }, firstCount);
  return {
    wrongCount: after?.wrongCount ?? firstCount,
    takeBack: () => dbService.restoreLockedAccount(userNumber, before),
  };
}
