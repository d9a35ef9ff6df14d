import { load as loadChatting } from "@testing/phones/chatting";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test } from "vitest";

const load = async () => ({
  ...(await loadChatting()),
  ...(await import("@/core/prefs")),
  ...(await import("@/core/store")),
  ...(await import("./onFocus")),
});

test("the notice of a self-destruct outlives a change of account, until it is closed", async () => {
  const ada = await openMessenger(await openServer(), "Ada", { load });
  const notices = () => ada.appStore.getState().customToastsList;
  ada.prefs.SELF_DESTRUCTION_EXECUTED.of(ada.userNumber).set(true);

  ada.onHomeFocus();
  ada.onHomeFocus();
  expect(notices()).toHaveLength(1);

  ada.appStore.dispatch(ada.removeAllToast());
  ada.onHomeFocus();
  expect(notices()).toHaveLength(1);

  notices()[0]?.onClose?.();
  ada.appStore.dispatch(ada.removeAllToast());
  ada.onHomeFocus();
  expect(notices()).toEqual([]);
});
