import { mediaStateOf } from "@/messaging/media";
import { getContextMenuActions, type MenuItem } from "@/services/menus/contextMenu";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { isDisappearing } from "../bubbles/disappearing/expiry";
import { hasFileToSend } from "../message/deliveryMarks";
import { canBeAnswered, isNoteToSelf } from "../message/states";

/** Nobody has to permit the passing on of a text, nor of a file that one keeps for oneself. */
function needsNoGrant(message: MessageRecord): boolean {
  const { type } = message;
  if (type === EMsgTypes.text) return !isDisappearing(message);
  return isNoteToSelf(message) && (hasTrait(type, "oneFile") || hasTrait(type, "inGallery"));
}

/** A video that was just sent is written anew first, and the file that one would pass on goes then. */
const isYetToBeRewritten = (message: MessageRecord) =>
  message.type === EMsgTypes.video && !message.metaData.metaCompression && hasFileToSend(message);

/** The rows of a message's menu, in their groups. What would lead nowhere is left out. */
export function offeredActions(
  message: MessageRecord,
  takes: Readonly<Record<"reply" | "edit", boolean>>,
): MenuItem[][] {
  const isText = message.type === EMsgTypes.text;
  const allowDownload = needsNoGrant(message) || (!isText && message.metaData.allowDownload);
  const metaData = { ...message.metaData, allowDownload };
  const entries = getContextMenuActions(isText ? "text" : "others", { ...message, metaData });

  function leadsSomewhere({ actionKey }: MenuItem): boolean {
    if (actionKey === "reply") return takes.reply && canBeAnswered(message);
    if (actionKey === "forward" && hasTrait(message.type, "uploaded")) {
      const isReady = mediaStateOf(message) === "ready" && !isYetToBeRewritten(message);
      return isReady && !message.metaData.viewOnce;
    }
    return actionKey !== "edit" || takes.edit;
  }
  return [
    entries.filter((entry) => "actionKey" in entry).filter(leadsSomewhere),
    entries.flatMap((entry) => ("menuItems" in entry ? entry.menuItems : [])),
  ];
}
