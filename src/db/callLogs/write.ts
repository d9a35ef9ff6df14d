import { tolerate } from "@/core/debugLog";
import { appStore, setCallLogs } from "@/core/store";
import { type CallLogInput, toCallLog } from "@/wire/records/callLog";
import { currentAccount, requireAccount } from "../engine/account";
import { insertRow, updateRows, writeAll } from "../engine/execute";
import { updateStatement } from "../engine/statements";
import { getAllCallLogs } from "./list";

/** `onlyNew` leaves a call alone that is here already. */
export async function addCallLog(report: CallLogInput, { onlyNew = false } = {}): Promise<void> {
  const { id, isLogFor, ...call } = toCallLog(report);
  // Calls without an id are not one and the same call.
  const row = { ...call, id: id || null, isLogFor: isLogFor || requireAccount() };
  // A call that is reported again stays seen once it was seen.
  await insertRow("callLogs", row, { onConflict: onlyNew ? "ignore" : { keep: ["isLogSeen"] } });
}

export async function updateLogIsSeen(): Promise<void> {
  await updateRows("callLogs", { isLogSeen: true }, { isLogFor: currentAccount(), isLogSeen: 0 });
}

async function renameParty(name: string, number: string, account: string): Promise<void> {
  await writeAll([
    updateStatement("callLogs", { callerName: name }, { isLogFor: account, caller: number }),
    updateStatement("callLogs", { receiverName: name }, { isLogFor: account, receiver: number }),
  ]);
  const calls = await getAllCallLogs(account);
  if (account === currentAccount()) appStore.dispatch(setCallLogs(calls));
}

/** Also refreshes the call list on screen. Never rejects. */
export function updateFriendNameInCallLogs(
  name: string,
  number: string,
  account = currentAccount(),
): Promise<void> {
  return tolerate("Renaming somebody in the calls", renameParty(name, number, account));
}
