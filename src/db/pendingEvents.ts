import { isOn } from "@/wire/json";
import { currentAccount } from "./engine/account";
import { deleteRows, insertRow, readRows } from "./engine/execute";
import { pickColumns } from "./engine/statements";
import type { Row } from "./schema/catalogue";

/** An event that was emitted without a connection, kept until the server has it. */
export interface PendingSocketEvent {
  id: number;
  eventName: string;
  /** The payload as JSON text. */
  eventData: string;
  eventFor: string;
  hasCallback: boolean;
  /** Milliseconds of the server clock. */
  dateAdded: number;
}

const WRITTEN = ["eventName", "eventData", "eventFor", "hasCallback", "dateAdded"] as const;

/** Resolves with the stored event's id. */
export async function addPendingsocketEvents(
  event: Omit<PendingSocketEvent, "id">,
): Promise<number> {
  return (await insertRow("pendingSocketEvents", pickColumns(event, WRITTEN))).insertId;
}

/** In the order of storing. */
export async function getPendingSocketEvents(
  account = currentAccount(),
): Promise<PendingSocketEvent[]> {
  const rows = await readRows<Row<"pendingSocketEvents">>(
    "SELECT * FROM pendingSocketEvents WHERE eventFor = ? ORDER BY id",
    [account],
  );
  return rows.map((row) => ({
    id: row.id,
    eventName: row.eventName ?? "",
    eventData: row.eventData ?? "null",
    eventFor: account,
    hasCallback: isOn(row.hasCallback),
    dateAdded: Number(row.dateAdded),
  }));
}

/** Resolves with the number of rows deleted. */
export async function deletePendingSocketEvent(
  id: number,
  account = currentAccount(),
): Promise<number> {
  return (await deleteRows("pendingSocketEvents", { id, eventFor: account })).rowsAffected;
}
