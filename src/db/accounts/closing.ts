import { closedAccounts } from "@/core/erasure";
import { writeAll } from "../engine/execute";
import { closingTo } from "../schema/closing";

/** Nothing about people is stored for the account any more, whatever is still on its way. */
export async function closeAccount(account: string): Promise<void> {
  closedAccounts.add(account);
  await writeAll(closingTo(closedAccounts));
}

/** For whoever signs in to the account, or links it, and begins anew. */
export async function reopenAccount(account: string): Promise<void> {
  if (closedAccounts.delete(account)) await writeAll(closingTo(closedAccounts));
}
