import type { TestServer } from "@testing/network/server";
import { link, loadLinking } from "@testing/phones/linking";
import { type Messenger, openBlankMessenger, openMessenger } from "@testing/phones/messenger";
import { onTestFinished } from "vitest";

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
  const names = { renameContact, saveName, corvelService, groupStanding };
  const inChat = { eraseChatForEveryone, clearUpAfter, setOfflineLock, startClock };
  return { ...(await loadLinking()), ...forgetting, ...list, ...names, ...inChat, ...calls };
}

/** A device whose owner does what the screens offer, by the functions that they call. */
export type Hands = Messenger<Awaited<ReturnType<typeof load>>>;

/** Lets disappearing messages run out, as the app does from its start. */
function awake(device: Hands): Hands {
  onTestFinished(device.watchExpiry());
  return device;
}

export const openPhone = async (server: TestServer, name: string): Promise<Hands> =>
  awake(await openMessenger(server, name, { load }));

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
