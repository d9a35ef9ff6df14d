import { addToast } from "./actions";
import { appStore } from "./appStore";
import type { ToastRecord } from "./types";

type Look = Pick<ToastRecord, "boldIndex" | "hideIcon" | "onClose">;

/** Says something above the chat list, where it stays until the person closes it. */
export function sayNews(toastMessage: string, look?: Look): void {
  appStore.dispatch(addToast({ toast: { toastId: String(Date.now()), toastMessage, ...look } }));
}
