import { plainAlerts } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { takesLinkedAlong } from "@/services/session/devices";
import { isHeldByCall } from "./heldByCall";
import { isLinkedHere } from "./linkedHere";

/** Whether signing out here costs the account's linked devices their chats. */
export async function takesDevicesAlong(): Promise<boolean> {
  if (!takesLinkedAlong()) return false;
  const devices = await tolerate("Reading the devices", dbService.getUserDeviceInfo(), []);
  return devices.some(({ isPrimary }) => !isPrimary);
}

async function wordsOf(question: TextKey): Promise<string> {
  if (isLinkedHere()) return translateText("LEAVE_LINKED_DEVICE_QUESTION");
  const words = [translateText(question)];
  // That names what is asked for later.
  if (question === "SIGN_OUT_ALERT_TEXT" && corvelService.get().isPsdChange) {
    words.push(translateText("ACCOUNT_HAS_A_PASSWORD"));
  }
  if (await takesDevicesAlong()) words.push(translateText("LINK_DEVICE_LEARN_MORE_DESC_04"));
  return words.join("\n\n");
}

export async function askToSignOut(question: TextKey): Promise<boolean> {
  if (isHeldByCall("CANT_SIGNOUT_DURING_CALL")) return false;
  const isSure = await plainAlerts.ask({
    title: "Yarvo",
    message: await wordsOf(question),
    confirmText: translateText("SIGN_OUT"),
    style: "destructive",
  });
  // A call may have come while the question was open.
  return isSure && !isHeldByCall("CANT_SIGNOUT_DURING_CALL");
}
