import { wireBackup } from "./backup";
import { wireCalls } from "./calls";
import { wireControl } from "./control";
import { wireDatabase } from "./database";
import { wireGroups } from "./groups";
import { wireMedia } from "./media";
import { wireMessaging } from "./messaging";
import { wireSecurity } from "./security";
import { wireTransport } from "./transport";

/** Hands every room what it needs of the floors above it. No screens here: tests call it in Node. */
export function wireRooms(): void {
  wireDatabase();
  wireMessaging();
  wireMedia();
  wireGroups();
  wireControl();
  wireCalls();
  wireBackup();
  wireSecurity();
  wireTransport();
}
