import { watchAccount } from "../async/lateReplies";
import { corePorts } from "../corePorts";
import { appStore, updateCallLogsCount } from "../store";

/** Counts the missed calls that nobody has looked at, for the badge of the Calls tab. */
export async function countMissedCalls(): Promise<void> {
  const isSameAccount = watchAccount();
  const count = await corePorts.db.getLogCount();
  if (isSameAccount()) appStore.dispatch(updateCallLogsCount({ count }));
}
