/** `SYNC_USER_SETTINGS`: what another device of the account says it has changed. */
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { isDiskFull } from "@/device/errors";
import { isOneToOne } from "@/wire/chatId";
import { deviceHandle } from "@/wire/digest";
import { numberFrom, textFrom } from "@/wire/fields";
import { isRecord, recordFrom } from "@/wire/json";
import { isUndated, tellProtections } from "../../chats/settings";
import { permissionsIn } from "../../friends/changes";
import { chooseInTurn, noteIfLatestChoice } from "../../telling/ownDevices";
import { takeReadMark } from "../../telling/readSync";
import { hasToldSince, isScreenshotSetting } from "../locks/unsentSettings";
import { controlPorts } from "../ports";
import { releaseServerCopy } from "../serverCopy";
import { deleteCalls, hideCalls } from "./callChanges";
import { askServer, followPrivacy, inOrderOfChanges, type OwnChange } from "./ownChange";
import { takeOverQrLink } from "./qrLink";

function isTrue(value: unknown): boolean {
  return textFrom(value) === "true";
}

/** For a change that is about one chat, which may have gone from here. */
function inStoredChat(
  apply: (chatId: string, change: Record<string, unknown>, account: string) => Promise<void>,
): OwnChange {
  return async (change, account) => {
    const chat = await dbService.getConversationsbyId(textFrom(change.chatId), account);
    if (chat) await apply(chat.chatId, change, account);
  };
}

/** Earlier releases don't say when a choice was made. */
function timesOf({ chosenAt, toldAt }: Record<string, unknown>) {
  return { chosenAt: textFrom(chosenAt) || textFrom(toldAt), toldAt: textFrom(toldAt) };
}

/** If two choices compete, the later one holds, whichever comes last. Gives whether this one does. */
const applyIfLatest = (
  choice: Parameters<typeof noteIfLatestChoice>[0],
  change: Record<string, unknown>,
  { account, apply }: { account: string; apply(): Promise<void> },
): Promise<boolean> =>
  chooseInTurn(account, async () => {
    const isLatest = await noteIfLatestChoice(choice, timesOf(change), account);
    if (isLatest) await apply();
    return isLatest;
  });

function unlessOverruled(apply: OwnChange): OwnChange {
  return async (change, account) => {
    const choice = { type: textFrom(change.type), chatId: change.chatId };
    await applyIfLatest(choice, change, {
      account,
      async apply() {
        await apply(change, account);
      },
    });
  };
}

/** One without a date yields to any with a date, but for what was chosen before the chat was erased. */
function unlessChosenSince(apply: OwnChange): OwnChange {
  return async (change, account) => {
    const { chosenAt } = timesOf(change);
    if (isUndated(chosenAt)) await dbService.forgetResetChoices(textFrom(change.chatId), account);
    await unlessOverruled(apply)(change, account);
  };
}

const markRead = inStoredChat((chatId, { toldAt }, account) =>
  takeReadMark(chatId, textFrom(toldAt), account),
);

const favouriteChat = inStoredChat(async (chatId, { isFavorite }, account) => {
  await dbService.updateConversationsbyId(chatId, { isFavorite: isTrue(isFavorite) }, account);
});

/** The chat may have been erased here, while newer messages in it are still on their way. */
const pinChat: OwnChange = async ({ chatId, isPinned, chatPinTime }, account) => {
  await dbService.setPin(textFrom(chatId), isTrue(isPinned) ? textFrom(chatPinTime) : "", account);
  globalState.pinnedChatIDs = (await dbService.getPinnedChats()) ?? [];
};

/** Both hold for a chat that has yet to come here, too: its first message may bring a note or a photo. */
const changeVoice: OwnChange = ({ chatId, voiceFilter }, account) =>
  dbService.saveVoiceFilter(textFrom(voiceFilter), textFrom(chatId), account);

const allowDownload: OwnChange = ({ chatId, isAllowed }, account) =>
  dbService.saveSavingChoice(isTrue(isAllowed), textFrom(chatId), account);

/**
 * The server tells the timer of a one-to-one chat by itself, since the partner sets it too. Earlier
 * releases send this event for one all the same.
 */
const setGroupTimer = inStoredChat(async (chatId, { bubbleDuration }, account) => {
  if (isOneToOne(chatId)) return;
  const seconds = Number.parseInt(textFrom(bubbleDuration), 10) || 0;
  await dbService.updateConversationBubbleSetting(chatId, seconds, account);
});

/**
 * Earlier releases send a message again under a new id, and tell the old one, or it would stand here
 * twice.
 */
const dropResent = inStoredChat(async (chatId, { messageId }, account) => {
  // In a group, somebody else's message may have the same id.
  await dbService.getAnddeleteMessagesByArrayIds(chatId, [textFrom(messageId)], account, account);
  await dbService.setLastMessageOnMessageDelete(chatId);
});

const favouriteFriend: OwnChange = async ({ otherUser, isFavorite }, account) => {
  const userNumber = textFrom(otherUser);
  if (!userNumber || !(await dbService.getFriendByNumber(userNumber, account))) return;
  await dbService.updateFriend({ userNumber, isFavorite: isTrue(isFavorite) }, null, { account });
};

const takeOverChatPrivacy: OwnChange = async (change) => {
  const outer = change.data ? recordFrom(change.data) : change;
  await followPrivacy(isRecord(outer.data) ? outer.data : outer);
  emitLocalEvent(EListners.chatPrivacySynced, permissionsIn(corvelService.get()));
};

/**
 * Repeats the setting to the server and the friends, who go by what they heard last: that needn't
 * be the later of two choices.
 */
const takeOverScreenshotSettings: OwnChange = async (change, account) => {
  const { name, settings } = change;
  if (!isScreenshotSetting(name)) return;
  async function apply(): Promise<void> {
    const stored = await dbService.getScreenshotSettings(account);
    const given = dbService.screenshotSettingsFrom({ ...stored, ...recordFrom(settings) });
    await dbService.takeOverScreenshotSettings(given, account);
  }
  const isLatest = await applyIfLatest({ type: name }, change, { account, apply });
  if (isLatest && !hasToldSince(numberFrom(timesOf(change).chosenAt), account)) return;
  await controlPorts.repeatScreenshotSetting(name, account);
};

const noteNewDevice: OwnChange = async ({ device: given }, account) => {
  const info = recordFrom(given);
  const deviceUdid = textFrom(info.deviceUdid);
  if (!deviceUdid || deviceUdid === (await deviceHandle(device.info.uniqueId))) return;
  await dbService.addOrUpdateUserDevice({ ...info, deviceUdid, isPrimary: false }, account);
};

/** The server tells of these by itself. */
const nothing: OwnChange = async () => {};

const CHANGES = new Map<unknown, OwnChange>([
  ["pinChanged", nothing],
  ["purgeMessage", nothing],
  ["selfDestruct", nothing],
  ["totalWipeout", askServer],
  ["remoteWipeout", askServer],
  ["decoyMode", askServer],
  ["decoyPinChanged", askServer],
  ["conversationRead", markRead],
  ["favoriteConversation", unlessOverruled(favouriteChat)],
  ["favoriteFriend", unlessOverruled(favouriteFriend)],
  ["pinConversation", unlessOverruled(pinChat)],
  ["groupBubbleSettings", unlessOverruled(setGroupTimer)],
  ["voiceFilter", unlessChosenSince(changeVoice)],
  ["allowDownload", unlessChosenSince(allowDownload)],
  ["protectionsAsked", tellProtections],
  ["removePrevResendMessage", dropResent],
  ["syncQRCode", takeOverQrLink],
  ["newDeviceAdded", noteNewDevice],
  ["screenshotSettings", takeOverScreenshotSettings],
  ["chatPrivacyUpdate", takeOverChatPrivacy],
  ["hideCallLogsInChat", hideCalls],
  ["deleteCallLogs", deleteCalls],
]);

/** In that time, this device gets the release from which another one has sent a change that is unknown here. */
const UPDATES_WITHIN_MS = 30 * 86_400_000;

function mayBeKnownLater({ type, toldAt }: Record<string, unknown>): boolean {
  return textFrom(type) !== "" && numberFrom(toldAt) > getAccurateTime() - UPDATES_WITHIN_MS;
}

/**
 * The server's copy is deleted whatever the outcome: replayed later, the event would undo newer
 * changes. Only one that says when it was chosen may wait there until this disk has space, and one of an unknown type
 * until this device is updated.
 */
export function processSyncUserSettings(payload: unknown): Promise<void> {
  const event = recordFrom(payload);
  const change: Record<string, unknown> = {
    ...recordFrom(event.content),
    toldAt: event.created,
  };
  return inOrderOfChanges(async (account) => {
    const apply = CHANGES.get(change.type);
    if (!apply && mayBeKnownLater(change)) return;
    try {
      await apply?.(change, account);
    } catch (error) {
      logFailure("Applying a setting from another device", error);
      if (change.chosenAt && isDiskFull(error)) return;
    }
    releaseServerCopy(event, account);
  });
}
