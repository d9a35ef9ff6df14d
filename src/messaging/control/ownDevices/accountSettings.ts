/** `UPDATE_USER_SETTING`: what the server passes on from another device of the account. */

import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { isConcealing, setConcealing, wasOpenedSince } from "@/core/appLock";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { uuidv4 } from "@/core/helpers/random";
import { navigationEmit, Screens } from "@/core/navigation";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { chatIdsOf, forgetUnsent } from "@/db/conversations/forget";
import { momentOfArrival, noteWipeElsewhere } from "@/transport";
import { EConvoType } from "@/wire/enums";
import { numberFrom, textFrom } from "@/wire/fields";
import { isRecord, recordFrom, unwrapJson } from "@/wire/json";
import { inChatOrder } from "../../arrivals/order";
import { refreshCallLogs } from "../../chats/callHistory";
import { settleMute } from "../../chats/settings";
import { applyErasure, stampOf } from "../chats/erased";
import { controlPorts } from "../ports";
import { releaseServerCopy } from "../serverCopy";
import { repeatFriendAction } from "./friendActions";
import { askServer, followPrivacy, inOrderOfChanges, type OwnChange } from "./ownChange";

async function deleteNamedChat(holder: unknown, upTo: number, account: string): Promise<void> {
  const chatId = textFrom(recordFrom(holder).chatId);
  if (!chatId) return;
  await inChatOrder(chatId, async () => {
    // Or the other one has erased it, which the server repeats to a phone that comes back.
    const erasure = { upTo, isOthers: true };
    if (account === currentUserNumber()) await applyErasure(chatId, erasure, account);
  });
}

const setPrivacy: OwnChange = async ({ message }) => {
  const content = unwrapJson(recordFrom(message).content);
  if (isRecord(content)) await followPrivacy(content);
};

const setMute: OwnChange = async (change, account) => {
  const chatId = textFrom(change.chatId);
  const isMuted = change.type === EConvoType.MUTE;
  // The event may have waited for days, in which the mute has gone on or run out.
  const toldAt = textFrom(change.created) || String(getAccurateTime());
  // The event's name may be ahead of its time: no two have the same.
  const mutedAt = isMuted ? textFrom(change.mutedAt) || toldAt : "";
  const mutedDuration = isMuted ? numberFrom(change.muteFor) : 0;
  const choice = { chosenAt: textFrom(change.chosenAt) || toldAt, account };
  await settleMute(chatId, { isMuted, mutedAt, mutedDuration }, choice);
};

/** Like chats that were erased elsewhere one by one: whoever uses the app goes on, in what has come since. */
async function eraseInView(
  chatIds: readonly string[],
  upTo: number,
  account: string,
): Promise<void> {
  for (const chatId of chatIds) {
    // A chat that has gone on would keep its drafts.
    await forgetUnsent(chatId, account, upTo);
    await applyErasure(chatId, { upTo }, account);
  }
  await dbService.deleteAllCallLogs(null, account, upTo);
  await dbService.recordErasureOfAll({ upTo }, account);
  await refreshCallLogs();
}

async function wipeAfterReversePin(
  event: Record<string, unknown>,
  account: string,
  moment: number,
): Promise<void> {
  const upTo = stampOf(event);
  const isRepeat = await dbService.isErasedUpTo(upTo, account);
  if (isRepeat || account !== currentUserNumber()) return;
  // This phone may just be asking for some of the chats.
  noteWipeElsewhere(account, moment);
  // The word has come late, and the owner's PIN is the last that was typed.
  if (wasOpenedSince(upTo)) return eraseInView(await chatIdsOf(account), upTo, account);
  // Behind a decoy PIN the chats are all there, and are erased too. The decoy's screens show none
  // of them, and stay.
  const wasConcealing = isConcealing();
  if (!wasConcealing) setConcealing(true);
  // An open skip window would enter the real PIN at the next return, and tell the server that a person has.
  await tolerate("Closing the skip window", controlPorts.stopSkippingPin());
  await Promise.all([
    dbService.markConcealed(),
    dbService.deleteAllCallLogs(null, account, upTo),
    dbService.eraseAllChatsUpTo(upTo, account),
  ]);
  globalState.spamMessages = [];
  // The other device has emptied it, but this phone may have been storing what it erases. A later backup stays.
  if (backupPrefs.ownBackupAt.of(account).get() < upTo) {
    const purged = controlPorts.purgeOwnBackupsOf(account, "reverse pin elsewhere");
    inBackground("Purging the backup", purged);
  }
  await refreshCallLogs();
  if (wasConcealing) return;
  navigationEmit({
    type: "reset",
    routeName: Screens.messages,
    params: { action: "destroy" },
    key: uuidv4(),
  });
}

/**
 * The server's word at each connection. Only a phone whose data was put back to before a reverse PIN has anything of that
 * time, and it goes like any chat that was erased elsewhere.
 */
const repeatFormerWipe: OwnChange = async (event, account) => {
  const upTo = stampOf(event);
  if (account !== currentUserNumber() || (await dbService.isClosedUpTo(upTo, account))) return;
  await eraseInView(await dbService.getChatsWrittenBy(upTo, account), upTo, account);
};

/** Erasures take their turn among the chats' events, ahead of the chat list that follows them. */
const ERASURES = new Map<unknown, OwnChange>([
  [
    "deleteForEveryOne",
    (event, account) => deleteNamedChat(event.conversation, stampOf(event), account),
  ],
  ["deleteChatLocally", (event, account) => deleteNamedChat(event.data, stampOf(event), account)],
  [
    "reversePinTriggered",
    (event, account) => {
      const moment = momentOfArrival();
      return inChatOrder(account, () => wipeAfterReversePin(event, account, moment));
    },
  ],
  ["formerWipe", (event, account) => inChatOrder(account, () => repeatFormerWipe(event, account))],
]);

const CHANGES = new Map<unknown, OwnChange>([
  ["userPrivacy", setPrivacy],
  [EConvoType.MUTE, setMute],
  [EConvoType.UNMUTE, setMute],
  ["friendAction", repeatFriendAction],
  ["emitPurgeMessage", askServer],
  ["emitSelfDestruct", askServer],
  ["recordChanged", askServer],
]);

/** Delivered again, a change would undo a later one: it might turn purging back on. */
async function changeOnce(event: Record<string, unknown>, account: string): Promise<void> {
  const created = textFrom(event.created);
  const name = { conversationId: textFrom(event.conversationId), created, user: account };
  if (created && (await dbService.isMessageMarked(name, account))) return;
  await CHANGES.get(event.type)?.(event, account);
  if (created) await dbService.markMessageKnown(name, account);
}

/** After a failure the server keeps its copy, and sends it again on the next connection. */
export async function processUpdateUserSetting(payload: unknown): Promise<void> {
  const event = recordFrom(payload);
  const erasure = ERASURES.get(event.type);
  async function apply(account: string): Promise<void> {
    await (erasure ?? changeOnce)(event, account);
    releaseServerCopy(event, account);
  }
  await (erasure ? apply(requireCurrentUser()) : inOrderOfChanges(apply));
}
