/*
 * Drives the modal host with the real table of modals and reads the outcome from the slots that
 * are open. The first tests send bare show and hide events; the next ask questions through
 * askModal, whose promise has to settle however the modal ends. The last two check the table
 * itself, one of them by reading the source of the rows and of the views they load. Slots are
 * state of the module, so they are emptied before each test.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expectFaults } from "@testing/faults";
import { beforeEach, expect, test, vi } from "vitest";
import { openRenameDialog } from "@/contacts/rename/openRenameDialog";
import { askModal, type ModalName, type ModalUpdateEvent } from "@/core/modals";
import { chatsHeard } from "@/core/state/socket";
import {
  closeAllModals,
  dismissModal,
  forgetModal,
  handleModalEvent,
  modalSlots,
  startModalHost,
} from "@/ui/shell/modals/modalHost";
import { propsOf } from "@/ui/shell/modals/modalState";
import { wireViews } from ".";
import { modals } from "./modals";

vi.mock("@/ui/shell/keyboard");
// The chat "locked" counts as closed while chatsHeard is false, so a test closes it by setting
// that state back to false.
vi.mock("@/services/chat/closedChat", () => ({
  isClosedNow: (chatId: string) => chatId === "locked" && !chatsHeard.get(),
}));

function send(modalName: ModalName, showHide: boolean, props?: Record<string, unknown>): void {
  handleModalEvent({ modalName, showHide, props } as ModalUpdateEvent);
}

const open = () => modalSlots.get().filter((slot) => slot.isOpen);

// The tables must be there before the host starts. What startModalHost returns is handed to
// vitest, which calls it after the test and so stops the host.
beforeEach(() => {
  wireViews();
  modalSlots.set([]);
  return startModalHost();
});

// In the steps "+" shows and "-" hides. The two cases without a slot differ: showing such a name
// leaves MenuModal open, while hiding one closes everything, hence the empty expectation.
test.each([
  ["one modal never closes another", "+MenuModal +ReportUser", "MenuModal ReportUser"],
  ["a hide takes only its own", "+MenuModal +ReportUser -MenuModal", "ReportUser"],
  ["a hide of a closed one", "+MenuModal -ReportUser", "MenuModal"],
  ["shown twice, it is there once", "+MenuModal +MenuModal", "MenuModal"],
  ["a show without a slot", "+MenuModal +VideoMessageCameraModal", "MenuModal"],
  ["a hide without a slot", "+MenuModal +ReportUser -VideoMessageCameraModal", ""],
  ["the two ignored names", "+MenuModal -ChangePassword -DeviceLogoutInfoModel", "MenuModal"],
])("%s", (_, steps, expected) => {
  for (const step of steps.split(" ")) send(step.slice(1) as ModalName, step.startsWith("+"));
  expect(
    open()
      .map(({ name }) => name)
      .join(" "),
  ).toBe(expected);
});

test("a second show replaces the properties whole, except of the update screen", () => {
  // MenuModal ends with the second properties alone, nothing merged from the first; UpdateScreen
  // keeps those it was first shown with.
  for (const name of ["MenuModal", "UpdateScreen"] as const) {
    send(name, true, { first: true });
    send(name, true, { second: true });
  }
  expect(open().map(propsOf)).toEqual([{ second: true }, { first: true }]);
});

test("a modal that is shown again while it leaves stays", () => {
  send("MenuModal", true);
  send("MenuModal", false);
  send("MenuModal", true);
  // This is the late end of the earlier hide. It may drop a slot only if that is still closed, or
  // the modal just shown again would vanish.
  forgetModal("MenuModal");
  expect(open()).toHaveLength(1);
});

test("what was left in a modal doesn't come back when the next showing follows at once", () => {
  // The turn tells one showing from the next. Showing an open modal again keeps it; a hide in
  // between gives a new one, even when both events come in the same tick.
  const turnAfter = (...shows: boolean[]) => {
    for (const isShown of shows) send("ChatVideoModal", isShown);
    return open()[0]?.turn;
  };
  const first = turnAfter(true);
  expect(turnAfter(true)).toBe(first);
  expect(turnAfter(false, true)).not.toBe(first);
});

test("closing all lets the viewer clean up, and closes the rest even if that fails", () => {
  expectFaults(/The clean-up failed/);
  const onPress = vi.fn(() => {
    throw new Error("The clean-up failed");
  });
  send("ChatMediaModal", true, { onPress });
  send("ContactsListForCall", true);
  // The second call finds nothing open, so the clean-up must not run again. The first has to go on
  // past the error to close ContactsListForCall too.
  closeAllModals();
  closeAllModals();
  expect(onPress).toHaveBeenCalledOnce();
  expect(open()).toEqual([]);
});

test("with what shows a chat that has closed goes all that was opened over it", () => {
  chatsHeard.set(true);
  send("MenuModal", true);
  send("ChatImageModal", true, { fromChat: "locked" });
  send("ImageCropModal", true);
  // MenuModal lay there before the chat's image and stays. ImageCropModal names no chat itself,
  // but goes because it was opened after the image.
  chatsHeard.set(false);
  expect(open().map(({ name }) => name)).toEqual(["MenuModal"]);
});

const askAboutNews = () => askModal("WhatsNewModal", "callBack", {});

/**
 * The callback is read when this is called, not when the answer is given, so a test can keep the
 * one of an earlier question and use it after a later question has taken the modal.
 */
function callBackOfOpen(): (answer: string) => void {
  const [callBack] = open().map((slot) => propsOf(slot).callBack);
  return (answer) => typeof callBack === "function" && callBack(answer);
}

// Only a real answer carries a value. The other three ways resolve the promise with undefined
// instead of leaving the asker waiting.
test.each<[string, () => void, string | undefined]>([
  ["its answer", () => callBackOfOpen()("explore"), "explore"],
  ["a hide", () => send("WhatsNewModal", false), undefined],
  ["a dismissal", () => open().forEach(dismissModal), undefined],
  ["closing all", closeAllModals, undefined],
])("the wait for a modal ends with %s", async (_, end, expected) => {
  const answer = askAboutNews();
  end();
  expect(await answer).toBe(expected);
  expect(open()).toEqual([]);
});

test("a dismissal answers what the row says", async () => {
  const panel = { onAccSelect: vi.fn(), addNewAccount: vi.fn(), settingNavigation: vi.fn() };
  const answer = askModal("SlideUpPanel", "onClose", panel);
  // The row of SlideUpPanel has closeWith: "CLOSE", so the asker gets that word where other
  // dismissals give undefined.
  open().forEach(dismissModal);
  expect(await answer).toBe("CLOSE");
});

test("a second question ends the first, whose late answer doesn't touch it", async () => {
  const first = askAboutNews();
  const answerFirst = callBackOfOpen();
  const second = askAboutNews();
  expect(await first).toBeUndefined();
  // This answer comes from the first question's callback while the second is open. It must neither
  // settle the second promise nor close its modal, or the next line would find no callback.
  answerFirst("close");
  callBackOfOpen()("explore");
  expect(await second).toBe("explore");
});

// A question asked over an open modal gets a new turn, unlike a plain second show, which keeps the
// old one.
test("what was chosen for one question isn't chosen for the next, which takes its place", () => {
  const askWhereTo = (value: string) =>
    void askModal("ShareMediaModal", "callBack", { data: [{ type: "text", value }] });
  askWhereTo("For Ines");
  const first = open()[0]?.turn;
  askWhereTo("For Theo");
  expect(open()[0]?.turn).not.toBe(first);
});

test("a name that is saved late reaches its opener, and leaves the next contact's dialog open", async () => {
  const onRenamed = vi.fn();
  openRenameDialog({ userNumber: "482905317", userName: "Theo" }, onRenamed);
  const [callback] = open().map((slot) => propsOf(slot).callback);
  // The callback was taken beforehand, as a save still under way would hold it. Closing the dialog
  // doesn't cut it off: it still reports to onRenamed, yet must not close the dialog that has
  // since opened for Ines.
  closeAllModals();
  openRenameDialog({ userNumber: "590213846", userName: "Ines" });
  await Promise.resolve();
  if (typeof callback === "function") callback({ status: "USER_UPDATE", data: {} });
  expect(onRenamed).toHaveBeenCalledOnce();
  expect(open()).toHaveLength(1);
});

const ROWS = "src/app/views/modals";
/**
 * "@/account/x" becomes "src/account/x.tsx"; a relative import is joined to the folder of the file
 * that has it.
 */
const viewAt = (folder: string, source: string) =>
  `${source.startsWith("@/") ? join("src", source.slice(2)) : join(folder, source)}.tsx`;

/** Whether somebody can write in the view, or in any that it draws. */
function hasField(path: string, seen = new Set<string>()): boolean {
  // Views already seen end the recursion, so that imports in a circle can't run forever. Paths
  // without a .tsx file, such as packages or plain modules, count as having no field.
  if (seen.has(path) || !existsSync(path)) return false;
  seen.add(path);
  const code = readFileSync(path, "utf8");
  const imports = [...code.matchAll(/ from "([@.][^"]+)"/g)];
  const draws = imports.map(([, source = ""]) => viewAt(dirname(path), source));
  return /<(textarea|TextField)\b/.test(code) || draws.some((view) => hasField(view, seen));
}

test("neither a lock nor a slip closes a modal in which somebody has written, unless that proves something", () => {
  const code = readdirSync(ROWS).map((file) => readFileSync(join(ROWS, file), "utf8"));
  // A row is known by its indent of two spaces, and no closing brace may stand between its name
  // and its import. That is why adapt follows view in ReqMsgPopup. The count below fails if a row
  // was missed.
  const rows = [...code.join("").matchAll(/^ {2}(\w+): \{[^}]*?import\(\s*"([^"]+)"/gm)];
  expect(rows).toHaveLength(Object.keys(modals).length);
  const closing = rows.flatMap(([, name = "", source = ""]) => {
    const path = viewAt(ROWS, source);
    // The call of useFilled has to stand in the view's own file, with the modal's name written
    // out; one in a view that it draws isn't found.
    const isKept = new RegExp(`useFilled\\(\\s*"${name}"`).test(readFileSync(path, "utf8"));
    return hasField(path) && !isKept ? name : [];
  });
  // In these four the writing proves something, so it may be lost. Another modal with a field has
  // to call useFilled, or it turns up here.
  const proofs = ["ChangePinAlert", "DocumentModal", "PrivatePhraseModal", "SecurityQuestionModal"];
  expect(closing.sort()).toEqual(proofs);
});

test("over the lock lies only what the lock or a call opens", () => {
  const overLock = Object.entries(modals).filter(([, container]) => container.overLock);
  expect(overLock.map(([name]) => name).sort()).toEqual([
    "AvailableMediaModal",
    "ChangePin",
    "ChangePinAlert",
    "ForgotPinModal",
    "PrivatePhraseModal",
    "SecurityQuestionModal",
  ]);
});
