import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { appStore, setCallLogs } from "@/core/store";
import { dbService } from "@/db";

/** Stores the server's record of the account's calls as seen, and shows the list. */
export async function getCallLogsAndStoreToDb(): Promise<void> {
  const account = requireCurrentUser();
  const reply = await apiService.getCallLogs();
  if (reply.status === "error") return;
  for (const call of reply.data) {
    const dateAdded = Date.parse(call.dateAdded);
    await dbService.addPastCallLog({ ...call, dateAdded, isLogFor: account });
  }
  const calls = await dbService.getAllCallLogs(account);
  if (currentUserNumber() === account) appStore.dispatch(setCallLogs(calls));
}
