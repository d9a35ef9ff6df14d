/** What is known of friends, and since when. Every change of one passes through here on its way to the table. */
import { type Asked, createNewestWord } from "@/core/async/newestWord";
import { assertPinHolds } from "@/core/changedPin";
import { padNumber } from "@/wire/numbers";

const words = createNewestWord();

const nameOf = (number: string | number, account: string) => `${account}:${padNumber(number)}`;

/** Call it as soon as a friend has changed, also before asking the server what the change was. */
export function noteFriendChange(number: string | number, account: string): void {
  words.noteChange(nameOf(number, account));
}

export function isFriendOutrun(number: string | number, account: string, asked: Asked): boolean {
  return words.isOutrun(nameOf(number, account), asked);
}

export function takeFriendAnswer(number: string | number, account: string, asked: Asked): void {
  words.take(nameOf(number, account), asked);
}

/** Sends a change to the server and stores it. Whatever else changes the same friend waits its turn. */
export function changeFriend<Result>(
  number: string | number,
  account: string,
  work: () => Promise<Result>,
): Promise<Result> {
  return words.change(nameOf(number, account), async () => {
    assertPinHolds();
    return work();
  });
}
