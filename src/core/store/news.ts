import { addToast } from "./actions";
import { appStore } from "./appStore";
import type { ToastRecord } from "./types";

type Look = Pick<ToastRecord, "boldIndex" | "hideIcon" | "onClose">;

/** Says something above the chat list, where it stays until the person closes it. */
export function sayNews(toastMessage: string, look?: Look): void {
  appStore.dispatch(addToast({ toast: { toastId: String(Date.now()), toastMessage, ...look } }));
}

/** For what is said at each visit to the chat list until the person closes it, which `onClose` notes. */
export function sayUntilClosed(toastMessage: string, onClose: () => void): void {
  const shown = appStore.getState().customToastsList;
  if (shown.some((toast) => toast.toastMessage === toastMessage)) return;
  sayNews(toastMessage, { hideIcon: true, onClose });
}
