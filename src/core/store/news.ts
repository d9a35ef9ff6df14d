import { addToast, removeToast } from "./actions";
import { appStore } from "./appStore";
import type { ToastRecord } from "./types";

type Look = Pick<ToastRecord, "boldIndex" | "hideIcon" | "onClose">;

/**
 * Shows a notice above the chat list, where it stays until the person closes it. A notice that
 * comes again and again, such as about one friend, stands there once.
 */
export function sayNews(toastMessage: string, look?: Look): void {
  const shown = appStore.getState().customToastsList;
  if (shown.some((toast) => toast.toastMessage === toastMessage)) return;
  appStore.dispatch(addToast({ toast: { toastId: String(Date.now()), toastMessage, ...look } }));
}

/** For a notice that has stopped being true. */
export function takeBackNews(toastMessage: string): void {
  const shown = appStore.getState().customToastsList;
  const toastIndex = shown.findIndex((toast) => toast.toastMessage === toastMessage);
  if (toastIndex >= 0) appStore.dispatch(removeToast({ toastIndex }));
}

/** For a notice that is shown at each visit to the chat list until the person closes it, which `onClose` notes. */
export function sayUntilClosed(toastMessage: string, onClose: () => void): void {
  sayNews(toastMessage, { hideIcon: true, onClose });
}
