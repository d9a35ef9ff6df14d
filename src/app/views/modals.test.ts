import { expectFaults } from "@testing/faults";
import { beforeEach, expect, test, vi } from "vitest";
import type { ModalName, ModalUpdateEvent } from "@/core/modals";
import {
  closeAllModals,
  forgetModal,
  handleModalEvent,
  modalSlots,
} from "@/ui/shell/modals/modalHost";
import { propsOf } from "@/ui/shell/modals/modalState";
import { wireViews } from ".";
import { modals } from "./modals";

vi.mock("@/ui/shell/keyboard");

function send(modalName: ModalName, showHide: boolean, props?: Record<string, unknown>): void {
  handleModalEvent({ modalName, showHide, props } as ModalUpdateEvent);
}

const open = () => modalSlots.get().filter((slot) => slot.isOpen);

beforeEach(() => {
  wireViews();
  modalSlots.set([]);
});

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
  forgetModal("MenuModal");
  expect(open()).toHaveLength(1);
});

test("closing all lets the viewer clean up, and closes the rest even if that fails", () => {
  expectFaults(/The clean-up failed/);
  const onPress = vi.fn(() => {
    throw new Error("The clean-up failed");
  });
  send("ChatMediaModal", true, { onPress });
  send("ContactsListForCall", true);
  closeAllModals();
  closeAllModals();
  expect(onPress).toHaveBeenCalledOnce();
  expect(open()).toEqual([]);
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
