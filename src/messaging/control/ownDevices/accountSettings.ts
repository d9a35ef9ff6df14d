/** `UPDATE_USER_SETTING`: what the server passes on from another device of the account. */

import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { isConcealing, setConcealing } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { getAccurateTime } from "@/core/clock";
import { corvelService } from "@/core/corvel";
import { turnOffSelfDestruction, turnOnSelfDestruction } from "@/core/corvel/accountSettings";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { uuidv4 } from "@/core/helpers/random";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { dbService, dbStorage } from "@/db";
import { EConvoType } from "@/wire/enums";
import { numberFrom, textFrom } from "@/wire/fields";
import { isRecord, recordFrom, unwrapJson } from "@/wire/json";
import { refreshCallLogs } from "../../chats/callLogs";
import { inChatOrder } from "../../receive/turns";
import { removeChat } from "../chats/erased";
import { asErasure } from "../chats/erasures";
import { releaseServerCopy } from "../serverCopy";
import { repeatFriendAction } from "./friendActions";
import { inOrderOfChanges, type OwnChange, takeOverPrivacy } from "./ownChange";

async function deleteNamedChat(holder: unknown, account: string): Promise<void> {
  const chatId = textFrom(recordFrom(holder).chatId);
  if (!chatId) return;
  await inChatOrder(chatId, async () => {
    if (account === currentUserNumber()) await removeChat(chatId);
  });
}

const setPrivacy: OwnChange = async ({ message }) => {
  const content = unwrapJson(recordFrom(message).content);
  if (isRecord(content)) await takeOverPrivacy(content);
};

const setMute: OwnChange = async (change, account) => {
  const chatId = textFrom(change.chatId);
  const isMuted = change.type === EConvoType.MUTE;
  const mutedAt = isMuted ? String(getAccurateTime()) : "";
  const mutedDuration = isMuted ? numberFrom(change.muteFor) : 0;
  await dbService.updateConversationMuteStatus(
    chatId,
    { isMuted, mutedAt, mutedDuration },
    account,
  );
};

const wipeAfterReversePin: OwnChange = async (_change, account) => {
  if (isConcealing()) return;
  setConcealing(true);
  await asErasure(
    Promise.all([
      dbStorage.setDBStorage("reversePinApplied", true),
      dbService.deleteAllCallLogs(null, account),
      corvelService.clearConversations(),
    ]),
  );
  globalState.spamMessages = [];
  await refreshCallLogs();
  navigationEmit({
    type: "reset",
    routeName: Screens.messages,
    params: { action: "destroy" },
    key: uuidv4(),
  });
};

const setPurge: OwnChange = async ({ data }, account) => {
  const seconds = textFrom(data);
  await prefs.PURGE_MESSAGE_ID.of(account).save(seconds);
  emitLocalEvent(EListners.purgeMessageEvent, seconds);
};

const setSelfDestruct: OwnChange = async ({ data }) => {
  const given = recordFrom(data);
  const durationId = textFrom(given.durationId);
  const durationSeconds = numberFrom(given.durationSeconds);
  // A period that can't be read must not become a deadline that has already passed.
  if (durationId && durationSeconds <= 0) return;
  if (durationId) turnOnSelfDestruction(durationId, durationSeconds);
  else turnOffSelfDestruction();
  emitLocalEvent(EListners.emitSelfDestruct, durationId ? { durationId, durationSeconds } : "");
};

/** These start at once, so that they can't wipe what arrives behind them. */
const ERASURES = new Map<unknown, OwnChange>([
  ["deleteForEveryOne", ({ conversation }, account) => deleteNamedChat(conversation, account)],
  ["deleteChatLocally", ({ data }, account) => deleteNamedChat(data, account)],
  ["reversePinTriggered", wipeAfterReversePin],
]);

const CHANGES = new Map<unknown, OwnChange>([
  ["userPrivacy", setPrivacy],
  [EConvoType.MUTE, setMute],
  [EConvoType.UNMUTE, setMute],
  ["friendAction", repeatFriendAction],
  ["emitPurgeMessage", setPurge],
  ["emitSelfDestruct", setSelfDestruct],
]);

/** After a failure the server keeps its copy, and sends it again on the next connection. */
export async function processUpdateUserSetting(payload: unknown): Promise<void> {
  const event = recordFrom(payload);
  async function apply(account: string): Promise<void> {
    await (ERASURES.get(event.type) ?? CHANGES.get(event.type))?.(event, account);
    releaseServerCopy(event, account);
  }
  await (ERASURES.has(event.type) ? apply(requireCurrentUser()) : inOrderOfChanges(apply));
}
