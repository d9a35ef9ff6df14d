import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { logFailure } from "@/core/debugLog";
import { appStore, removeMissedCallLogs, setCallLogs } from "@/core/store";
import { dbService, dbStorage } from "@/db";
import { socketService } from "@/transport";

export interface DeleteLogsOptions {
  /** "missed_calls" deletes only those. */
  selectedTab?: string;
  /** The account is being deleted: its calls go from this device whatever the server says. */
  isAccountClosed?: boolean;
}

/** Deletes on the server, then here. Rejects, and deletes nothing, when the server doesn't answer. */
export async function deleteAllLogs({
  selectedTab,
  isAccountClosed,
}: DeleteLogsOptions = {}): Promise<void> {
  const account = requireCurrentUser();
  const isMissedOnly = selectedTab === "missed_calls";
  try {
    if (isMissedOnly) await socketService.askServer("deleteMissedCalls", {});
    else await apiService.deleteMyCallLogs();
  } catch (error) {
    if (!isAccountClosed && !(error instanceof RefusalError)) throw error;
    logFailure("Deleting the server's call records", error);
  }

  await dbService.deleteAllCallLogs(selectedTab, account);
  if (currentUserNumber() !== account) return;
  appStore.dispatch(isMissedOnly ? removeMissedCallLogs() : setCallLogs([]));
  await dbStorage.deleteDBStorage("callLogs");
}
