/** Whether what is known of a friend is as new as what has been heard of him. Until then, nothing should be sealed for him. */
import { type Asked, askingNow } from "@/core/async/newestWord";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { padNumber } from "@/wire/numbers";

const heard = new Map<string, Asked>();
const settled = new Map<string, Asked>();

/** What changed before still has to be heard of. */
let connectedAt = askingNow();
socketState.subscribe(() => {
  if (isSocketConnected()) connectedAt = askingNow();
});

const nameOf = (number: string, account: string) => `${account}:${padNumber(number)}`;

/** Somebody says that the friend has changed. */
export function noteNews(number: string, account: string): void {
  heard.set(nameOf(number, account), askingNow());
}

/** What was asked for then has been stored, or has to do without. */
export function settle(number: string, account: string, asked: Asked): void {
  const name = nameOf(number, account);
  if (asked > (settled.get(name) ?? 0)) settled.set(name, asked);
}

export function isSettled(number: string, account: string): boolean {
  const name = nameOf(number, account);
  const since = settled.get(name) ?? 0;
  return since > connectedAt && since > (heard.get(name) ?? 0);
}
