import { use, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import { toastRequest } from "@/core/alerts";
import { isShut, subscribeToLock } from "@/core/appLock";
import { useStore } from "@/core/createStore";
import { classNames } from "../classNames";
import { Icon } from "../icons/Icon";
import { ColumnContext } from "../layers/AppWindow";
import { useLingering } from "../layers/usePresence";
import styles from "./hosts.module.css";

const ICONS = { success: "checkmark-circle", error: "alert", neutral: "info" } as const;

export function ToastHost() {
  const waiting = useStore(toastRequest);
  // Toasts lie over every layer, the lock too, and may name a friend. A toast that was taken back
  // behind the lock mustn't linger after it either.
  const isClosed = useSyncExternalStore(subscribeToLock, isShut);
  const request = isClosed ? undefined : waiting;
  const lingering = useLingering(request);
  const toast = isClosed ? undefined : lingering;
  const column = use(ColumnContext);
  if (!column) return null;
  // The region is always there: screen readers only announce changes to one they already know.
  return createPortal(
    <div role="status" className={classNames(styles.toasts, styles[toast?.placement ?? "bottom"])}>
      {toast && (
        <p
          key={toast.id}
          className={classNames(styles.toast, styles[toast.kind])}
          data-closing={!request || undefined}
          data-testid="toast"
        >
          <Icon name={ICONS[toast.kind]} />
          {toast.title}
        </p>
      )}
    </div>,
    column,
  );
}
