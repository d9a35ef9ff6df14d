import type { TestServer } from "@testing/network/server";
import { link, loadLinking } from "@testing/phones/linking";
import { type Messenger, openBlankMessenger, openMessenger } from "@testing/phones/messenger";
import { expect, onTestFinished } from "vitest";
import { createHash } from "@/wire/digest";

async function load() {
  const { callEngine } = await import("@/core/engines/calls");
  const { engine: callsHere } = await import("@/calls/engine");
  callEngine.install(async () => callsHere);
  const { currentCall } = await import("@/calls/currentCall");
  const calls = { callsHere, currentCall, callControls: await import("@/calls/controls") };
  const { eraseChatForEveryone } = await import("@/messaging/control/chats/erasing");
  const { setPinned } = await import("@/ui/home/actions/marks");
  const { muteFor, isMuted } = await import("@/ui/home/actions/mute");
  const { setFavorite } = await import("@/services/contacts/favorites");
  const { clearUpAfter } = await import("@/messaging/chats/clearUp");
  const { setOfflineLock } = await import("@/services/contacts/offlineLock");
  const { startClock } = await import("@/ui/chat/bubbles/disappearing/clock");
  const { renameContact } = await import("@/services/contacts/saveContact");
  const { saveName } = await import("@/settings/profile/saveName");
  const { corvelService } = await import("@/core/corvel");
  const { deleteCalls } = await import("@/services/callLogs/deletion");
  const { hideCalls } = await import("@/messaging/chats/callHistory");
  const forgetting = { deleteCalls, hideCalls };
  const list = { setPinned, muteFor, isMuted, setFavorite };
  const { groupStanding } = await import("@/groups/standing");
  const { savePin } = await import("@/account/changePin/savePin");
  const { SignIn } = await import("@/account/login/flow/SignIn");
  const names = { renameContact, saveName, corvelService, groupStanding };
  const inChat = { eraseChatForEveryone, clearUpAfter, setOfflineLock, startClock };
  return {
    ...(await loadLinking()),
    ...forgetting,
    ...list,
    ...names,
    ...inChat,
    ...calls,
    savePin,
    SignIn,
  };
}

/** A device whose owner does what the screens offer, by the functions that they call. */
export type Hands = Messenger<Awaited<ReturnType<typeof load>>>;

/** Lets disappearing messages run out, as the app does from its start. */
function awake(device: Hands): Hands {
  onTestFinished(device.watchExpiry());
  return device;
}

export async function openPhone(server: TestServer, name: string): Promise<Hands> {
  const phone = await openMessenger(server, name, { load });
  await phone.corvelService.set({ pin: await createHash(phone.pin), digitPin: [...phone.pin] });
  await phone.dbService.addRemeberAccount(phone.corvelService.get());
  return awake(phone);
}

/** Types the PIN. One that was changed on the other device has locked this one, or logged it out. */
export async function getIn(device: Hands): Promise<void> {
  const { userNumber, pin, globalState, SignIn } = device;
  async function enter(): Promise<unknown> {
    if (!globalState.currentUser) return (await new SignIn(userNumber).onLoginPin(pin)).kind;
    device.checkSixDigit();
    return (await device.handlePinCallback(pin)).isAccepted;
  }
  // A session that is just ending takes none.
  await expect.poll(enter, { interval: 1000 }).toBeOneOf([true, "signedIn"]);
}

/** Kills the app and starts it on what it had stored. */
export async function restart(device: Hands): Promise<Hands> {
  const { userNumber, userName, pin, password, publicKey, privateKey } = device;
  const whose = { userNumber, userName, pin, password, publicKey, privateKey };
  return awake(Object.assign(await device.restart(), whose));
}

/** Another device of the same account, linked as a person does it. */
export async function openLaptop(server: TestServer, phone: Hands): Promise<Hands> {
  const laptop = await openBlankMessenger(server, { load });
  await link(phone, laptop);
  return awake(laptop);
}
