import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { withDeadline } from "@/core/async/deadline";
import { watchAccount } from "@/core/async/lateReplies";
import { askForNewest, OutrunError } from "@/core/async/newestWord";
import { adoptRetentionRules } from "@/core/corvel/accountSettings";
import { logFailure } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { isDiskFull } from "@/device/errors";
import { chosenSeconds, isSelfDestructDue } from "../erasing/deadline";
import { followLastUse } from "../erasing/lastUse";
import { checkClock } from "../server/maintenance";
import { followServer } from "../session/serverCopy";

/** A start may wait for it. */
const ANSWER_WAIT_MS = 10_000;

/** Whether what is to go goes from this phone alone, or from the account's backup as well. */
type Reach = "here" | "everywhere";

/**
 * False when there is no answer, unless there is no line either and the erasure stays on this phone. An answer that
 * a full disk can't store is followed all the same, or a purge could never make space there.
 */
async function isSettled(what: string, question: Promise<unknown>, reach: Reach): Promise<boolean> {
  try {
    await withDeadline(question, ANSWER_WAIT_MS, what);
    return true;
  } catch (error) {
    logFailure(what, error);
    return isDiskFull(error) || (reach === "here" && !device.network.isConnected());
  }
}

/** For an account that isn't signed in here, whose owner may have changed his rules elsewhere, or given them up. */
function followRulesOf(account: string): Promise<void> {
  return askForNewest(async (asked) => {
    const { data: rules } = await apiService.retentionRulesOf(account);
    if (!rules || account === currentUserNumber()) return;
    // What he has never chosen here takes nothing here.
    const isPurge = rules.isPurge && prefs.PURGE_MESSAGE_ID.of(account).get() !== "";
    const isSelfDestruct = rules.isSelfDestruct && chosenSeconds(account) !== undefined;
    const held = { ...rules, isPurge, isSelfDestruct };
    if (await adoptRetentionRules(held, account, asked)) throw new OutrunError();
  });
}

const followRules = (account: string): Promise<void> =>
  account === currentUserNumber() ? followServer() : followRulesOf(account);

/**
 * Ask this before erasing anything of these accounts for its age. Resolves with the time that
 * decides. Resolves with nothing if the erasure has to wait for a later start: a clock that is
 * months ahead takes the server's certificate for expired, and the rule may have been given up on
 * another device. A self-destruct may be put off by the answers. Never rejects.
 */
export async function askBeforeErasing(
  accounts: readonly string[],
  reach: Reach = "here",
): Promise<number | undefined> {
  const isSameAccount = watchAccount();
  const isOwn = accounts.includes(currentUserNumber());
  const due = accounts.filter(isSelfDestructDue);
  const answers = await Promise.all([
    isSettled("Asking the time", checkClock(), reach),
    isSettled("Asking for the rules", Promise.all(accounts.map(followRules)), reach),
    isSettled("Asking for the last use", Promise.all(due.map(followLastUse)), reach),
  ]);
  // If the account was left meanwhile, its rules were not taken over.
  if (answers.includes(false) || (isOwn && !isSameAccount())) return undefined;
  // Offline the correction is as old as the last connection, and the clock may have been put right since.
  return device.network.isConnected() ? getAccurateTime() : Math.min(getAccurateTime(), Date.now());
}
