/** What is lost or has to wait when the signed-in account is left, be it for another one or for nobody. */
import { plainAlerts } from "@/core/alerts";
import { tolerate } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { takesLinkedAlong } from "@/services/session/devices";
import { isSending } from "@/services/session/sending";
import { isHeldByCall } from "./heldByCall";

/** Whether leaving costs the account's linked devices their chats. */
async function takesDevicesAlong(): Promise<boolean> {
  if (!takesLinkedAlong()) return false;
  return !(await tolerate("Reading the devices", dbService.isOnlyDevice(), true));
}

export async function costsOfLeaving(): Promise<string[]> {
  const costs: string[] = [];
  if (await takesDevicesAlong()) costs.push(translateText("LINK_DEVICE_LEARN_MORE_DESC_04"));
  if (await isSending("switch")) costs.push(translateText("UNSENT_GOES_LATER"));
  return costs;
}

/** To be asked wherever something leads from the signed-in account to another, before it does. */
export async function isSureToLeave(): Promise<boolean> {
  const costs = await costsOfLeaving();
  if (costs.length === 0) return true;
  const isSure = await plainAlerts.ask({
    title: translateText("SWITCH_ACCOUNT"),
    message: costs.join("\n\n"),
    confirmText: translateText("CONTINUE"),
    style: "destructive",
  });
  // A call may have come while the question was open.
  return isSure && !isHeldByCall("CANNOT_SWITCH_ACCOUNT");
}
