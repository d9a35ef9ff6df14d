import { addToast } from "./actions";
import { appStore } from "./appStore";
import type { ToastRecord } from "./types";

type Look = Pick<ToastRecord, "boldIndex" | "hideIcon" | "onClose">;

/**
 * Says something above the chat list, where it stays until the person closes it. Whatever a friend does
 * a hundred times stands there once.
 */
export function sayNews(toastMessage: string, look?: Look): void {
  const shown = appStore.getState().customToastsList;
  if (shown.some((toast) => toast.toastMessage === toastMessage)) return;
  appStore.dispatch(addToast({ toast: { toastId: String(Date.now()), toastMessage, ...look } }));
}

/** For what is said at each visit to the chat list until the person closes it, which `onClose` notes. */
export function sayUntilClosed(toastMessage: string, onClose: () => void): void {
  sayNews(toastMessage, { hideIcon: true, onClose });
}
