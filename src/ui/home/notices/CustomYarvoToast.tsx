import { appStore, removeToast, useAppSelector } from "@/core/store";
import type { ToastRecord } from "@/core/store/types";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./notices.module.css";

function Message({ toastMessage, boldIndex }: ToastRecord) {
  if (boldIndex === undefined) return toastMessage;
  const words = toastMessage.split(" ").map((word) => `${word} `);
  return (
    <>
      {words.slice(0, boldIndex).join("")}
      {/* The name's blanks were made unbreakable, so that the text could be divided around it. Here
          they would keep a long name on one line. */}
      <b>{words[boldIndex]?.replaceAll("\u00a0", " ")}</b>
      {words.slice(boldIndex + 1).join("")}
    </>
  );
}

function YarvoToast({ item, index }: { item: ToastRecord; index: number }) {
  function close(): void {
    appStore.dispatch(removeToast({ toastIndex: index }));
    item.onClose?.();
  }

  return (
    <div className={styles.toast} data-testid="yarvoToast">
      {!item.hideIcon && (
        <span className={styles.plate}>
          <Icon name="Delete-01" size={20} />
        </span>
      )}
      <p className="grow">
        <Message {...item} />
      </p>
      <IconButton
        name="close"
        size={12}
        label={translateText("CLOSE")}
        className={styles.closeToast}
        onClick={close}
      />
    </div>
  );
}

/** News that mustn't be missed: it stays until it is closed. */
export function CustomYarvoToast() {
  const toasts = useAppSelector((state) => state.customToastsList);
  return (
    <div aria-live="polite" className={styles.toasts}>
      {toasts.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: ids are times, and two can be the same
        <YarvoToast key={index} item={item} index={index} />
      ))}
    </div>
  );
}
