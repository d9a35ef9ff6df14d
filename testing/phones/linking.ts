/*
 * Links a blank phone to one that has an account, by passing the code of the first to the second.
 * Both sides load the same modules, report their end through local events, and are watched from
 * before the code is asked for. After success `link` copies the account's fields to the new
 * device's object, so that other helpers can use it like any signed-in phone.
 */
import type { LinkFailure } from "@/core/channels/app";
import type { TestServer } from "../network/server";
import { loadGroups } from "./grouping";
import { type Messenger, openBlankMessenger } from "./messenger";

/**
 * Brings both halves of a link, `linkDevice` for the phone that reads the code and `awaitLink` for
 * the device that shows it, so a phone can take either part.
 */
export async function loadLinking() {
  const { linkDevice } = await import("@/devicelink/phone");
  const { removeLinkedDevice } = await import("@/devicelink/removal");
  const { initKeyChangeProcessV2 } = await import("@/messaging/keys/rotation");
  const { awaitLink } = await import("@/devicelink/newDevice");
  const { deleteAccount } = await import("@/account/verifyPin/deleteAccount");
  const { finishOwedRemovals } = await import("@/services/session/owedRemovals");
  const { checkPin } = await import("@/account/verifyPin/checkPin");
  const { checkSixDigit } = await import("@/services/lock/lock");
  const { handlePinCallback } = await import("@/services/lock/entries");
  const { leaveEndedSession, signoutProcess } = await import("@/services/session/signOut");
  const { emitMessageBubbleMessageSeenTime, emitViewOnceOpened } = await import(
    "@/messaging/send/notices"
  );
  const { startClock } = await import("@/ui/chat/bubbles/disappearing/clock");
  const { setChatTimer } = await import("@/messaging/send/timer");
  const { hasUnsentScreenshotSettings } = await import("@/messaging/control/locks/unsentSettings");
  const { conversationsMerged } = await import("@/transport");
  const { setOfflineLock } = await import("@/services/contacts/offlineLock");
  const { saveBlockUponScreenshot, saveScreenshotPolicy } = await import(
    "@/services/security/screenshotSettings"
  );
  const { noteOtherDevices } = await import("@/services/session/devices");
  const { alertRequests, toastRequest } = await import("@/core/alerts");
  const { askToSignOut } = await import("@/account/dialogs/askToSignOut");
  const { addEditMessage } = await import("@/messaging/send/edit");
  const { resetFriendColors } = await import("@/services/contacts/resetFriendColors");
  const { saveContact } = await import("@/services/contacts/saveContact");
  const { markRead } = await import("@/messaging/telling/readSync");
  const { eraseChatForMe } = await import("@/messaging/control/chats/erasing");
  const { eraseForEveryone, eraseForMe } = await import("@/messaging/send/erase");
  return {
    ...(await loadGroups()),
    ...(await import("@/core/prefs")),
    linkDevice,
    awaitLink,
    removeLinkedDevice,
    initKeyChangeProcessV2,
    deleteAccount,
    finishOwedRemovals,
    leaveEndedSession,
    signoutProcess,
    checkPin,
    checkSixDigit,
    handlePinCallback,
    noteOtherDevices,
    startClock,
    setChatTimer,
    hasUnsentScreenshotSettings,
    conversationsMerged,
    setOfflineLock,
    saveBlockUponScreenshot,
    saveScreenshotPolicy,
    emitMessageBubbleMessageSeenTime,
    emitViewOnceOpened,
    addEditMessage,
    resetFriendColors,
    saveContact,
    markRead,
    eraseForEveryone,
    eraseForMe,
    eraseChatForMe,
    askToSignOut,
    // Both this and `toast` read their store when called, so they tell what is shown at that
    // moment.
    alerts: () => alertRequests.get().map(({ message }) => message),
    toast: () => toastRequest.get()?.title,
  };
}

export type LinkingPhone = Messenger<Awaited<ReturnType<typeof loadLinking>>>;

/**
 * Has no account of its own until `link` gives it one.
 */
export const openBlank = (server: TestServer): Promise<LinkingPhone> =>
  openBlankMessenger(server, { load: loadLinking });

/** Resolves at the end of a link: "linked", or why not. */
export function outcomeOf({ subscribeTo, EListners }: LinkingPhone) {
  // The first of the two events decides, since later calls of `resolve` have no effect. Subscribe
  // before the link begins, or an early end goes unheard.
  return new Promise<"linked" | LinkFailure>((resolve) => {
    subscribeTo(EListners.dataTransferCompleted, () => resolve("linked"));
    subscribeTo(EListners.syncFailed, ({ reason }) => resolve(reason));
  });
}

/**
 * Resolves with the code as soon as the device has one to show; the link itself ends later, which
 * `outcomeOf` tells.
 */
export const codeOn = (device: LinkingPhone) =>
  new Promise<string>((resolve) => device.awaitLink(resolve));

/**
 * Has `phone` read the code of `device`, which has the account and its chats from then on. Rejects as
 * soon as either gives up: the other may not have begun, and would wait for ever.
 */
export async function link(phone: LinkingPhone, device: LinkingPhone): Promise<LinkingPhone> {
  // An async function runs at once up to its first `await`, so both sides are subscribed before
  // `codeOn` starts the link below.
  const linked = [phone, device].map(async (side) => {
    const outcome = await outcomeOf(side);
    // Turns a failure into a rejection, as `outcomeOf` itself resolves with the reason.
    if (outcome !== "linked") throw new Error(`The link has ended: ${outcome}`);
  });
  // `Promise.all` rejects with the first failure and doesn't wait for the rest, yet succeeds only
  // when both sides are linked and `linkDevice` has finished.
  await Promise.all([...linked, codeOn(device).then(phone.linkDevice)]);
  const { userNumber, userName, pin, password, publicKey, privateKey } = phone;
  // `device` is changed in place and returned, so the caller's own reference has the account too.
  return Object.assign(device, { userNumber, userName, pin, password, publicKey, privateKey });
}
