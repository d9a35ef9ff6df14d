import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { appStore, setCallLogs } from "@/core/store";
import { dbService } from "@/db";

/**
 * Stores the calls that the server knows of, and shows the list. None of them counts towards the
 * badge without its notice, which may come later or be here already, under a time of its own.
 */
export async function getCallLogsAndStoreToDb(): Promise<void> {
  const account = requireCurrentUser();
  const reply = await apiService.getCallLogs();
  if (reply.status === "error") return;
  for (const call of reply.data) {
    const dateAdded = Date.parse(call.dateAdded);
    await dbService.addCallLog({ ...call, dateAdded, isLogFor: account }, { onlyNew: true });
  }
  const calls = await dbService.getAllCallLogs(account);
  if (currentUserNumber() === account) appStore.dispatch(setCallLogs(calls));
}
