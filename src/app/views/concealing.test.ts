/*
 * Checks what is left to see of an account when `setConcealing(true)` has put a decoy's empty app
 * in its place. Each row of the `routes` and `modals` tables says in `concealing` what becomes of
 * it: a shown one stays as it is, an emptied one goes but can be opened anew without its data, and
 * a refused one goes and opens no more. Several tests walk through the tables themselves, so a new
 * row is checked without being named here.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { setConcealing } from "@/core/appLock";
import { askModal, type SlotName } from "@/core/modals";
import { type NavigationRequest, navigationEmit } from "@/core/navigation";
import { appStore, updateSpamCount } from "@/core/store";
import { rowsFor } from "@/settings/tab/rows";
import { showAddFriendOptions, showCreateGroup } from "@/ui/home/actions/entries";
import { modalSlots, startModalHost } from "@/ui/shell/modals/modalHost";
import { rootStack, startNavigator } from "@/ui/shell/navigation/navigator";
import { wireViews } from ".";
import { modals } from "./modals";
import { routes } from "./routes";

vi.mock("@/ui/shell/keyboard");

const SECRET = { friend: "Benedict" };

/**
 * Names from the table are plain strings, hence the cast. Each request carries SECRET, so whatever
 * keeps its params gives itself away.
 */
function move(type: string, routeName: string): void {
  navigationEmit({ type, routeName, params: SECRET } as NavigationRequest);
}

const opened = () => modalSlots.get().map(({ name }) => name);
const ask = (name: string) => askModal(name as "limitModal", "callBack", SECRET);
/**
 * A blank entry holds a place in the stack but shows nothing.
 */
const drawn = () => rootStack.get().filter(({ isBlank }) => !isBlank);

beforeEach(startNavigator);
beforeEach(startModalHost);
// Concealing is lifted before the modals and the stack are set, so that whatever the change itself
// does to them is overwritten.
beforeEach(() => {
  wireViews();
  setConcealing(false);
  modalSlots.set([]);
  rootStack.set([{ id: -1, name: "intializing", params: undefined }]);
});

test("every route does while concealing what its row says, however it is asked for", () => {
  setConcealing(true);
  for (const [name, { concealing }] of Object.entries(routes)) {
    for (const type of ["navigate", "push", "replace", "reset"]) {
      // Puts the same page in front before each try. A refused request is recognised by that page
      // still being there.
      navigationEmit({ type: "reset", routeName: "intializing" });
      move(type, name);
      const front = drawn().at(-1);
      // A shown row gives its name with SECRET, an emptied one its name with undefined, and a
      // refused one "intializing" with undefined.
      expect([front?.name, front?.params], `${type} ${name}`).toEqual([
        concealing === "refused" ? "intializing" : name,
        concealing === "shown" ? SECRET : undefined,
      ]);
    }
  }
});

test("of the routes that are open when concealing begins, only the shown ones stay", () => {
  for (const [name, { concealing }] of Object.entries(routes)) {
    setConcealing(false);
    move("reset", name);
    move("push", "chat");
    setConcealing(true);
    // `chat` is refused, so the screen on top goes in each round. The one below stays only if it
    // is shown: an emptied route that is already open goes too.
    expect(drawn().map((route) => route.name)).toEqual(concealing === "shown" ? [name] : []);
    // Searches the blank entries as well, since a screen that is no longer drawn mustn't keep its
    // params in memory either.
    expect(JSON.stringify(rootStack.get()).includes(SECRET.friend)).toBe(concealing === "shown");
  }
});

test("the home screen comes back where screens were taken away, with every tab", () => {
  move("reset", "messages");
  setConcealing(true);
  move("navigate", "messages");
  move("navigate", "callLogs");
  // No blank entry is left beneath the home screen, so a step back finds no empty place.
  expect(drawn()).toEqual(rootStack.get());
  expect(drawn()).toMatchObject([{ name: "messages", tabs: { selected: "callLogs" } }]);
});

test("when concealing begins only the shown modals stay, and the refused ones open no more", async () => {
  const names = Object.keys(modals) as SlotName[];
  const doing = (what: string) => names.filter((name) => modals[name].concealing === what);
  const [shown, emptied, refused] = [doing("shown"), doing("emptied"), doing("refused")];
  // These promises are kept because taking a modal away must also answer whoever waits for it. One
  // that stayed open would hang the `Promise.all` below.
  const waits = [...emptied, ...refused].map(ask);
  shown.forEach(ask);

  setConcealing(true);
  expect(opened()).toEqual(shown);
  await Promise.all([...waits, ...refused.map(ask)]);
  expect(opened()).toEqual(shown);
  emptied.forEach(ask);
  expect(opened()).toEqual([...shown, ...emptied]);
  // The emptied modals were opened by the decoy, so they go with it and aren't left for the owner.
  setConcealing(false);
  expect(opened(), "for the owner").toEqual(shown);
});

test("what was to show something of a chat opens no more once a decoy has, also where the decoy has the same modal", () => {
  setConcealing(true);
  const data = [{ type: "text", value: "The key is under the mat" }] as const;
  // `fromChat` is all that tells the two requests apart. The same data without it counts as the
  // decoy's own and opens the modal.
  void askModal("ShareMediaModal", "callBack", { data, fromChat: "chat_room_1_2" });
  expect(opened()).toEqual([]);
  void askModal("ShareMediaModal", "callBack", { data });
  expect(opened()).toEqual(["ShareMediaModal"]);
});

test("what can't but show a chat or a person is refused, and the way in and out is not", () => {
  const { chat, groupChat, chatViewDetails, groupDetailModal, chatMedia } = routes;
  const { ShareContactModal, ReqMsgPopup, SlideUpPanel } = modals;
  const screens = [chat, groupChat, chatViewDetails, groupDetailModal, chatMedia];
  const layers = [ShareContactModal, ReqMsgPopup, SlideUpPanel];
  for (const row of [...screens, ...layers]) expect(row?.concealing).toBe("refused");

  const { messages, twoFactorVerification, intializing, initSelectionPage } = routes;
  expect([messages?.concealing, twoFactorVerification?.concealing]).toEqual(["emptied", "emptied"]);
  expect([intializing?.concealing, initSelectionPage?.concealing]).toEqual(["shown", "shown"]);
});

test("no row of the settings leads nowhere while concealing, or tells what is set up", () => {
  setConcealing(true);
  const isOn = true;
  const user = {
    ...{ isPsdChange: isOn, isEnabledTwoFactor: isOn, stealthWipeout: isOn },
    ...{ isReversePinEnabled: isOn, isDecoyPinEnabled: isOn, userLoginID: "ada" },
  };
  // An account with everything switched on must give the same rows as one with nothing.
  expect(rowsFor(user)).toEqual(rowsFor({}));
  for (const { text, press } of Object.values(rowsFor(user)).flat()) {
    // Only a `press` that is an object names a route that can be looked up.
    if (typeof press === "object") {
      expect(routes[press.routeName]?.concealing, text).not.toBe("refused");
    }
  }
});

test("the buttons of the empty home screen lead somewhere while concealing", () => {
  setConcealing(true);
  showAddFriendOptions();
  showCreateGroup();
  expect(opened()).toEqual(["AddFriendOptions", "CreateGroupModal"]);
});

test("the store's counts are emptied when concealing begins", () => {
  appStore.dispatch(updateSpamCount(2));
  setConcealing(true);
  expect(appStore.getState().spamCount).toBe(0);
});
