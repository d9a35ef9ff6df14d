/** Keeps the account's own record in step with the server's. */
import { apiService } from "@/api";
import { askOnceReachable, isStillOpen, isUndecided } from "@/api/undecided";
import { currentUserNumber } from "@/core/account";
import { noteHeard } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { type Asked, askForNewest, askingNow, OutrunError } from "@/core/async/newestWord";
import { createSharedRuns } from "@/core/async/serial";
import { assertPinHolds, followPin, ownChangeIn } from "@/core/changedPin";
import { type Answers, type Corvel, corvelService, newsIn, ownSettings } from "@/core/corvel";
import { adoptRetentionRules } from "@/core/corvel/accountSettings";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { forgetPicture } from "@/core/media/mediaFiles";
import { setClock } from "@/core/time/serverClock";
import { ExpectedError } from "@/wire/expected";
import type { AccountRecord } from "@/wire/records/account";
import { FOLLOWED } from "@/wire/settingViews";
import { unsentProtections } from "../security/protections";
import { addUpdateAccountsInSharedPreferences } from "./rememberedList";

/** The settings in the server's record, under the names of the own one. */
export function settingsIn(server: AccountRecord): Answers {
  const names = Object.entries(FOLLOWED).filter(
    ([, setting]) => !("sideloadedOnly" in setting) || globalState.isSideLoadedApk,
  );
  return Object.fromEntries(names.map(([name, { from }]) => [name, server[from]]));
}

/** The server's record of the account has been taken over. */
const HEARD = "heard";
/** The record may have changed at the server, which no question that was sent before can tell. */
const IN_DOUBT = "in doubt";

/**
 * Call it before asking the server for the account; the result takes the reply over. Settings that
 * are changed here while the request is under way are newer than its reply, which would undo them.
 * Resolves with whether there were any.
 */
export function holdAgainstReply(asked: Asked = askingNow()) {
  const askedAt = Date.now();
  const account = currentUserNumber();
  // Read now, since the server may be told before its reply comes.
  const unsent = unsentProtections(account);

  return async function adopt(server: AccountRecord, own: Corvel = {}): Promise<boolean> {
    ownSettings.noteChange(HEARD);
    if (server.serverTime) setClock(server.serverTime, askedAt);
    const now = corvelService.get();
    const email: Answers = server.isTwoFactor ? { email: server.recoveryEmail } : {};
    // Even if nothing waits for a code any more: this phone's PIN may be void, and the server judges until it accepts one.
    const { isPinUnconfirmed } = now;
    const judged: Answers = isPinUnconfirmed ? { isPinUnconfirmed } : {};
    // Withheld until the mailed code has come. This phone may have been signed in before that was due.
    const decoy: Answers = server.hasPassedSecondStep ? {} : { decoyPin: now.decoyPin };
    const fields = { ...settingsIn(server), ...email, ...unsent, ...judged, ...decoy };
    const { news: settings, isOutrun } = newsIn(fields, asked);
    // The copy of the picture on this phone is outdated.
    const isNewPicture = (settings.imageUrl ?? now.imageUrl ?? "") !== (now.imageUrl ?? "");
    const { imageUrl, thumbLocalUrl } = now;
    const change: Corvel = {
      ...settings,
      ...ownChangeIn(server),
      ...(isNewPicture && { thumbLocalUrl: "" }),
      ...unsentProtections(account),
      ...own,
    };
    // Every connection asks, and mostly there is nothing to store and to draw again.
    const saved = Object.keys(change).length > 0 && corvelService.set(change);
    // Begun at once. After a wait, another account might be signed in, and its self-destruct be
    // changed. And if the record can't be saved, a rule that was given up elsewhere still mustn't
    // erase anything.
    const [areRulesOutrun] = await Promise.all([
      adoptRetentionRules(server, account, asked),
      saved,
      isNewPicture && forgetPicture({ imageUrl, thumbLocalUrl }),
      addUpdateAccountsInSharedPreferences(corvelService.get()),
    ]);
    return (isOutrun || areRulesOutrun) && account === currentUserNumber();
  };
}

/** Takes over what another device has changed: at each connection, and when the server says so. */
export async function followServer(): Promise<void> {
  const isSameAccount = watchAccount();
  await askForNewest(async (asked) => {
    const adopt = holdAgainstReply(asked);
    const { data: server } = await apiService.getUserDetail();
    if (!isSameAccount()) return;
    const adopted = adopt(server);
    followPin(server.newPin);
    noteHeard();
    // Another device may have changed the same setting at the same time, and the server knows which
    // change was last.
    if ((await adopted) || ownSettings.isOutrun(IN_DOUBT, asked)) throw new OutrunError();
  });
}

/** Connections may come and go faster than an answer, and one question serves them all. */
const shareQuestion = createSharedRuns<void>();

/** Goes on asking: a line that has lost one answer may lose the next as well. */
export function followOnceReachable(): void {
  ownSettings.noteChange(IN_DOUBT);
  const asked = shareQuestion(currentUserNumber(), () => askOnceReachable(followServer));
  inBackground("Asking what holds", asked);
}

/**
 * For the word that another device has changed something, which may come only once. If the answer is lost, the phone
 * goes on asking, and what else that device has changed needn't wait.
 */
export async function followOtherDevice(): Promise<void> {
  try {
    await followServer();
  } catch (error) {
    if (!isStillOpen(error)) throw error;
    followOnceReachable();
  }
}

/**
 * Sends a change of the account's settings and stores it. Changes take turns, or the answers to a
 * quick on and off might come the other way round. One that may take long has turns of its own, by its name.
 */
export function changeOwnSettings<Result>(
  change: () => Promise<Result>,
  name = "",
): Promise<Result> {
  const isSameAccount = watchAccount();
  return ownSettings.change(`${currentUserNumber()}${name}`, async () => {
    if (!isSameAccount())
      throw new ExpectedError("The account changed before the request was sent");
    assertPinHolds();
    const sent = askingNow();
    const result = await change();
    // The answer may have told of another device's later choice, which this change has just replaced.
    if (ownSettings.isOutrun(HEARD, sent)) followOnceReachable();
    return result;
  });
}

/** No answer is no refusal: the server may have the change, and has told the other devices. */
export function followIfUndecided(error: unknown): void {
  if (isUndecided(error)) followOnceReachable();
}

/** For a change to the account that the server keeps. Settles as `change` does. */
export async function orFollow<Reply>(change: Promise<Reply>): Promise<Reply> {
  try {
    return await change;
  } catch (error) {
    followIfUndecided(error);
    throw error;
  }
}

let startsQuestion = { account: "", askedAt: 0, isAnswered: Promise.resolve(false) };

/** For the question of a start, whose `reply` the caller takes over. */
export function noteStartsQuestion(reply: Promise<unknown>): void {
  startsQuestion = {
    account: currentUserNumber(),
    askedAt: Date.now(),
    isAnswered: reply.then(
      () => true,
      () => false,
    ),
  };
}

/**
 * Called after a connection that began at `openedAt`. The start has mostly asked since then: later
 * changes are announced, and wait for this device.
 */
export async function followConnection(openedAt: number): Promise<void> {
  const current = currentUserNumber();
  const { account, askedAt, isAnswered } = startsQuestion;
  const hasAsked = account === current && askedAt >= openedAt;
  if (hasAsked && (await isAnswered)) noteHeard();
  else await followOtherDevice();
}
