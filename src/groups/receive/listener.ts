/** `GROUP_CONFIG` while the phone is connected. */
import { currentUserNumber } from "@/core/account";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { dbService } from "@/db";
import { arrivalOf } from "@/messaging/arrivals/arrival";
import { inChatOrder } from "@/messaging/arrivals/order";
import { takeInChat } from "@/messaging/receive/chatIntake";
import { EGroupTypes } from "@/wire/enums";
import { userNumbersFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { type GroupEvent, type GroupMessage, groupEventShape } from "@/wire/socket/groups";
import { checked } from "@/wire/socket/shapes";
import { forgetGroupKeys } from "../keys/groupKeys";
import { bannersFor, storeBanners } from "../record/banners";
import { fieldsOfSetting, type SettingChange } from "../record/changes";
import { deleteGroup, refreshGroup, storeDescribedGroup, storeGroupFields } from "../record/groups";
import { including, inviting } from "../record/lists";
import { findGroupSource } from "./source";

/**
 * Events that carry no message of their own. They change the stored group directly in obey, while
 * the others go through the chat's intake in takeInMessage.
 */
type Passing = Exclude<GroupEvent, { message: unknown }>;

async function takeInMessage(event: GroupEvent & { message: GroupMessage }, account: string) {
  const { groupId: chatId, message } = event;
  // The token is stored in the background, so the message neither waits for it nor is lost if
  // storing it fails. An event without a token, or with an empty one, stores nothing.
  if ("syncPushToken" in event && event.syncPushToken && event.pushToken) {
    const storing = dbService.addConvoPushIdByConvoId(chatId, event.pushToken, account);
    inBackground("Storing a push token", storing);
  }
  const arrival = arrivalOf(message, { author: message.user, chatId, account });
  if (!arrival) return;
  const chat = { chatId, account, arrivals: [arrival] };
  // The source is handed over as a function, to be looked up by the intake. The road "live"
  // matters further on: the member rules change the group's lists only for live messages, and for
  // "batch" they just leave a line.
  await takeInChat({ ...chat, findSource: () => findGroupSource(chat) }, "live");
}

async function changeSetting(change: SettingChange, account: string): Promise<void> {
  const { groupId, from } = change;
  const group = await dbService.getConversationsbyId(groupId, account);
  // A setting changes only a group that is stored here; for an unknown one nothing is created and
  // no banner is left.
  if (!group) return;
  const fields = fieldsOfSetting(change, group);
  // True only at the step from member to admin. For account 7, admins [1] becoming [1, 7] counts,
  // but [1, 7] becoming [1, 7, 9] doesn't. A change that leaves the admins alone has no admin
  // field, and so promotes nobody.
  const isPromoted = !group.admin.includes(account) && fields.admin?.includes(account);
  await storeGroupFields(group, fields, account);
  // Only admins are told who asks to join.
  if (isPromoted) inBackground("Reading who asks to join", refreshGroup(groupId, account));
  if (change.subType !== EGroupTypes.GROUP_PARTICIPANT) return;
  const added = (change.newUsers ?? []).map(({ userNumber }) => userNumber);
  await storeBanners(
    bannersFor({ type: EGroupTypes.ADD_USER, chatId: groupId, user: from }, added),
    account,
  );
}

async function obey(event: Passing, account: string): Promise<void> {
  const { groupId } = event;
  if (event.type === EGroupTypes.CONFIG_CHANGE) return changeSetting(event, account);
  const group = await dbService.getConversationsbyId(groupId, account);
  if (!group) {
    // The account has asked on another device, which alone has opened the link.
    if (event.type === EGroupTypes.REQUEST_TO_JOIN_GROUP) await refreshGroup(groupId, account);
    // Other events for a group that isn't stored end here, so everything below can rely on having
    // a record.
    return;
  }
  if (event.type === EGroupTypes.REQUEST_ADD_USER_V4) {
    return storeGroupFields(group, inviting(group, ...event.userNumbers), account);
  }
  if (event.type === EGroupTypes.REMOVE_JOIN_REQUEST) {
    const removedRequests = including(group.removedRequests, event.userNumber);
    await storeGroupFields(group, { removedRequests }, account);
    if (event.userNumber === account) await forgetGroupKeys(groupId, account);
    return;
  }
  // The events left by now carry a description of the group, and its user list decides. A
  // cancelled invitation deletes the group only if the account is missing from that list;
  // otherwise the description is stored like any other.
  const isOut = !userNumbersFrom(event.groupInfo.users).includes(account);
  if (event.type === EGroupTypes.CANCEL_PENDING_INVITE && isOut) {
    await deleteGroup(groupId, { from: event.from, ending: "ADMIN_KEPT_YOU_OUT" });
    return;
  }
  await storeDescribedGroup({ ...event.groupInfo, groupId }, account);
}

/** Never rejects: what can't be handled stays on the server, and the next event is served. */
export async function processGroupListener(payload: unknown): Promise<void> {
  const account = currentUserNumber();
  const event = checked(groupEventShape, payload);
  if (!event || !account) {
    writeLogToFile(`Dropped a group event of type ${String(recordFrom(payload).type)}`);
    return;
  }
  const taken = inChatOrder(event.groupId, async () => {
    // The account was read before the wait for this chat's turn. If another has logged in
    // meanwhile, the event is dropped, or it would be written under an account that is no longer
    // in use.
    if (currentUserNumber() !== account) return;
    await ("message" in event ? takeInMessage(event, account) : obey(event, account));
  });
  await tolerate(`Taking in ${event.type}`, taken);
}
