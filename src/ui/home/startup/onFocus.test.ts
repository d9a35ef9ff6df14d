/*
 * Brings the chat list to the front several times and checks that a notice is neither lost nor
 * doubled. Each notice hangs on a preference of the account, which is set first and has to last
 * until the notice is closed or shown.
 */
import { watchOutputs } from "@testing/outputs";
import { eventually, load as loadChatting } from "@testing/phones/chatting";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test } from "vitest";

const load = async () => ({
  ...(await loadChatting()),
  ...(await import("@/core/prefs")),
  ...(await import("@/core/appLock")),
  ...(await import("@/core/store")),
  ...(await import("./onFocus")),
  ...(await watchOutputs()),
});

test("the notice of a self-destruct outlives a change of account, until it is closed", async () => {
  const ada = await openMessenger(await openServer(), "Ada", { load });
  const notices = () => ada.appStore.getState().customToastsList;
  ada.prefs.SELF_DESTRUCTION_EXECUTED.of(ada.userNumber).set(true);

  ada.onHomeFocus();
  ada.onHomeFocus();
  expect(notices()).toHaveLength(1);

  // Clearing the toasts doesn't call onClose, so the preference stays and the next focus shows the
  // notice again.
  ada.appStore.dispatch(ada.removeAllToast());
  ada.onHomeFocus();
  expect(notices()).toHaveLength(1);

  notices()[0]?.onClose?.();
  ada.appStore.dispatch(ada.removeAllToast());
  ada.onHomeFocus();
  expect(notices()).toEqual([]);
});

test("that the decoy PIN is gone is told once no lock covers it", async () => {
  const ada = await openMessenger(await openServer(), "Ada", { load });
  const isLost = ada.prefs.DECOY_PIN_DISABLED_POPUP.of(ada.userNumber);
  const shown = ada.heardOn(ada.EListners.modalUpdates);
  isLost.set(true);
  // With the cover up, both focuses have to wait. Once it goes, the first to get through removes
  // the preference and the other finds nothing to tell, so one modal is expected.
  ada.setCoverShown("showedFaceID", true);
  ada.onHomeFocus();
  ada.onHomeFocus();
  expect([shown, isLost.get()]).toEqual([[], true]);

  ada.setCoverShown("showedFaceID", false);
  await eventually(() => shown).toMatchObject([{ modalName: "DecoyPinDisableModal" }]);
  expect(isLost.get()).toBe(false);
});
