/*
 * Checks the way from the open account to another: when the switch happens, when it asks first,
 * and which accounts and unread counts may be seen after a decoy was shown. Tests of a switch go
 * through `chooseOther`, which plays the person at the panel, and read the resulting navigation
 * from `watchOutputs`. The others arrange remembered accounts in the database and read the lists
 * and counts back.
 */
import { ME, OTHER, withFreshDatabase } from "@testing/database";
import { own, store } from "@testing/messages";
import { watchOutputs } from "@testing/outputs";
import { expect, test, vi } from "vitest";
import { openChats, setConcealing } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { subscribeTo } from "@/core/events";
import { modalUpdates, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { typed } from "@/core/typed";
import { dbService, dbStorage } from "@/db";
import { device } from "@/device";
import {
  addUpdateAccountsInSharedPreferences,
  getOfferedAccounts,
} from "@/services/session/rememberedList";
import { makeCurrent } from "@/services/session/signInTurn";
import { provideShellPorts } from "@/ui/shell/ports";
import { createChatID } from "@/wire/chatId";
import { chooseByBiometrics } from "../login/chooseByBiometrics";
import { countUnseen, listAccounts } from "./accounts";
import { openSwitchPanel } from "./useSwitchPanel";

withFreshDatabase();

/**
 * Engines are ready by default. A test may put a pending promise here to hold them back.
 */
let engines = Promise.resolve();
// The arrow reads the variable at each call, so a promise assigned later is still the one waited
// for.
provideShellPorts({ hideSplash() {}, loadEngines: () => engines });

test("the switcher is there at once, and follows a choice as soon as the engines are", async () => {
  let bringEngines = () => {};
  // The executor runs at once, so `bringEngines` is the real resolver before anything calls it.
  engines = new Promise((resolve) => {
    bringEngines = resolve;
  });
  const { moves } = await watchOutputs();
  const dismiss = chooseOther();
  // Plays the panel's closing, after which the first choice may go on.
  dismiss();
  // Nothing seems to have happened yet, so somebody taps again.
  chooseOther({ taps: 2 });
  // Three taps over two panels so far, and none has led anywhere, because the engines are still
  // pending.
  expect(moves).toHaveLength(0);
  bringEngines();
  await expect.poll(() => moves.length).toBe(1);
  // The poll stops at the first move; this pause gives a second, unwanted one time to appear.
  await delay(50);
  expect(moves).toHaveLength(1);
});

test("the switcher's badge counts the other accounts, not what waited for this one's sign-in", async () => {
  // Both counts are unseen, so including the signed-in account would give 4 instead of 1.
  for (const [userNumber, unreadCount] of [[ME, 3] as const, [OTHER, 1] as const]) {
    await dbService.addRemeberAccount({ userNumber, userName: userNumber });
    await dbService.updateRememberdAccountCount({ userNumber, unreadCount, isCountSeen: false });
  }
  expect(await countUnseen()).toBe(1);
});

test("an account that a decoy has shown empty has no number beside it until its PIN is typed", async () => {
  await dbService.addRemeberAccount({ userNumber: OTHER, userName: "Other" });
  const news = { userNumber: OTHER, unreadCount: 2, isCountSeen: false };
  await dbService.updateRememberdAccountCount(news);
  // The signed-in account is always first in the list, so index 1 is the other one.
  const shown = async () => [await countUnseen(), (await listAccounts())[1]?.unreadCount];
  await dbStorage.setCurrentUserNumber(OTHER);
  // Concealing starts while the other account is the current one, so that is the account marked as
  // shown empty. The mark outlasts the end of concealing.
  setConcealing(true, "decoy");
  setConcealing(false);
  await dbStorage.setCurrentUserNumber(ME);
  expect(await shown()).toEqual([0, 0]);

  await dbStorage.setCurrentUserNumber(OTHER);
  // Opening the chats with the PIN lifts the mark. The stored count was left alone all the while,
  // so the 2 comes back.
  openChats(OTHER, typed("2580"));
  await dbStorage.setCurrentUserNumber(ME);
  expect(await shown()).toEqual([2, 2]);
});

test("whoever makes an account in a decoy's app finds the emptied one beside it, and no other before a PIN of before was typed", async () => {
  const [THIRD, NEW] = ["345678901", "456789012"];
  // Kept in two places, as the switcher's list is read from the database and the offered accounts
  // are not.
  const remember = async (userNumber: string) => {
    await dbService.addRemeberAccount({ userNumber, userName: userNumber });
    await addUpdateAccountsInSharedPreferences({ userNumber, userName: userNumber });
  };
  for (const userNumber of [ME, OTHER, THIRD]) await remember(userNumber);
  await dbService.addUser({ userNumber: OTHER });
  const news = { userNumber: OTHER, unreadCount: 2, isCountSeen: false };
  await dbService.updateRememberdAccountCount(news);
  const listed = async () => (await listAccounts()).map(({ userNumber }) => userNumber);

  setConcealing(true, "decoy");
  // The new account is made while the decoy is still showing, which ties what it may see to that
  // moment.
  await makeCurrent(NEW, { userNumber: NEW, userName: NEW });
  setConcealing(false);
  openChats(NEW, typed("2580"));
  // The emptied account is listed, the two others are not, and the unread messages of one of them
  // don't show up in the count either.
  expect([await listed(), await countUnseen()]).toEqual([[NEW, ME], 0]);
  await dbStorage.clearCurrentUserNumber();
  // With nobody signed in, the accounts on offer are held to the same limit.
  expect(getOfferedAccounts().map(({ userNumber }) => userNumber)).toEqual([ME, NEW]);

  await makeCurrent(OTHER, { userNumber: OTHER, userName: OTHER });
  openChats(OTHER, typed("2580"));
  // Typing the PIN of an account from before the decoy brings back every name. The open account
  // leads, the rest follow by name.
  expect(await listed()).toEqual([OTHER, ME, THIRD, NEW]);
});

test("whoever has forgotten his Quon is shown every account of the phone, and behind a decoy the open one alone", async () => {
  const { moves } = await watchOutputs();
  vi.spyOn(device.biometrics, "isSupported").mockResolvedValue({ available: true });
  vi.spyOn(device.biometrics, "authenticateBiometric").mockResolvedValue({ status: "ok" });
  for (const userNumber of [OTHER, ME]) {
    await addUpdateAccountsInSharedPreferences({ userNumber, userName: "Ada" });
  }
  await chooseByBiometrics({ useFaceTouchId: true });
  setConcealing(true, "decoy");
  await chooseByBiometrics({ useFaceTouchId: true });
  // The first call leads to the selection of accounts. The second, behind the decoy, goes straight
  // on with the open account and so doesn't reveal that there are others.
  expect(moves).toMatchObject([
    { routeName: "AccountSelection" },
    { routeName: "initSelectionPage", params: { user: { userNumber: ME } } },
  ]);
});

/** The result does what follows once the panel has gone. */
function chooseOther({ taps = 1 } = {}): () => void {
  let dismiss = () => {};
  // Answers the panel in place of a person: it taps as soon as the panel is shown, and keeps
  // `onGone` for the test to call.
  const stop = subscribeTo(modalUpdates, ({ showHide, props, onGone }) => {
    // Updates that close a panel have nothing to tap.
    if (!showHide) return;
    const { onAccSelect } = props as PropsOfModal<"SwitchModal">;
    for (let tap = 0; tap < taps; tap++) onAccSelect({ userNumber: OTHER, userName: "Other" });
    dismiss = () => onGone?.();
  });
  openSwitchPanel("SwitchModal");
  // Ends the subscription right after opening, so that these taps don't answer a later panel too.
  stop();
  return dismiss;
}

const UNSENT = { isMsgSent: false };
const addDevice = (deviceUdid: string, isPrimary = false) =>
  dbService.addOrUpdateUserDevice({ deviceUdid, isPrimary });
// Each case has a state that must not raise the question, and then a step that must.
test.each<[string, () => Promise<unknown>, () => Promise<unknown>]>([
  [
    "log out the linked devices",
    () => addDevice(device.info.uniqueId, true),
    () => addDevice("tablet"),
  ],
  [
    "cut off what is being sent",
    async () => {
      // Neither a note to oneself nor a refused message counts as being sent, although both are
      // stored as unsent.
      const [note, refused] = [own(1, { conversationId: createChatID(ME, ME) }), own(2)];
      await store({ ...note, ...UNSENT }, { ...refused, ...UNSENT });
      await dbService.updateMessageRefused(refused, ME);
    },
    () => store({ ...own(3), ...UNSENT }),
  ],
])("a switch that would %s is asked about, and one that doesn't isn't", async (_, arrange, go) => {
  const { alerts, moves, press } = await watchOutputs();
  await arrange();
  // The first switch goes through unasked, which is the one move that the counts below start from.
  chooseOther();
  await expect.poll(() => moves.length).toBe(1);

  await go();
  for (const answer of ["CANCEL", "CONTINUE"] as const) {
    chooseOther();
    await expect.poll(alerts).toHaveLength(1);
    // Still one move while the question is open. In the second round this also shows that CANCEL
    // led nowhere.
    expect(moves).toHaveLength(1);
    press(translateText(answer));
  }
  // Only CONTINUE adds the second move.
  await expect.poll(() => moves.length).toBe(2);
});
