/*
 * Lets a person choose up to `MOST_TARGETS` chats and sends the given items to them. The list and
 * the chips share one selection and one toggle, and the footer with the send button exists only
 * while something is selected. Sending goes through `onSendCallBack`, which decides when the
 * picker closes. The caller then gets the promise of the outcome through `callBack`, possibly
 * while it is still pending.
 */
import { useState } from "react";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { logFailure } from "@/core/debugLog";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { catchSecondTap } from "@/ui/kit/layers/secondTap";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import { useSpared } from "@/ui/shell/modals/filled";
import styles from "../share.module.css";
import { offerForForwarding } from "../targets/offers";
import { ShareMediaComponent, TargetAvatar } from "../targets/ShareMediaComponent";
import { TargetBrowser } from "../targets/TargetBrowser";
import { isAmong, nameOfTarget, type Target } from "../targets/target";
import { onSendCallBack } from "./dispatch";

const MOST_TARGETS = 5;

type Props = PropsOfModal<"ShareMediaModal">;

/** Once it has gone, the next chip is in its place, or a chat on the list. */
function Chip({ target, onRemove }: { target: Target; onRemove(): void }) {
  const name = nameOfTarget(target);
  return (
    <button
      type="button"
      className={styles.chip}
      aria-label={translateText("REMOVE_NAMED", name)}
      onClick={() => {
        onRemove();
        catchSecondTap();
      }}
    >
      <TargetAvatar target={target} size={24} />
      <span className="one-line">{name}</span>
      <Icon name="Cross-01" size={14} />
    </button>
  );
}

function Picker({ data, fromChat, callBack }: Props) {
  // Kept in the order of the taps, in which the chips appear and the targets are handed on.
  const [selected, setSelected] = useState<readonly Target[]>([]);
  const [isSending, setSending] = useState(false);
  useSpared("ShareMediaModal", selected.length > 0);

  function toggleItemSelection(target: Target): void {
    dismissKeyboard();
    // Removal is tested before the limit. With five chosen, tapping one of them leaves four, while
    // tapping a sixth changes nothing and shows the alert.
    if (isAmong(selected, target)) {
      setSelected(selected.filter(({ chatId }) => chatId !== target.chatId));
    } else if (selected.length < MOST_TARGETS) {
      setSelected([...selected, target]);
    } else {
      alertService.show(translateText("SHARE_TOO_MANY_TARGETS", MOST_TARGETS));
    }
  }

  async function run(close: () => void): Promise<boolean> {
    // Nothing is written in the owner's name, not even to himself.
    if (isConcealing()) {
      alertService.show(translateText("REQUEST_FAILED"));
      return false;
    }
    setSending(true);
    try {
      // The `await` matters: without it a rejection would pass by the `catch`, and `finally` would
      // take the loader away while the sending still runs.
      return await onSendCallBack(data, selected, close, fromChat);
    } catch (error) {
      logFailure("Sending to the chosen chats", error);
      return false;
    } finally {
      setSending(false);
    }
  }

  // `close` reads `sending`, which has no value until this statement is over; calling `run`
  // directly could reach it too early and throw. For a document `close` may run twice, as the
  // preview opens and again once it is stored, both times with the same promise. A failure in
  // `onSendCallBack` resolves that promise with false instead of rejecting it.
  function send(): void {
    // Not at once: the picker may close in the first step, and hands this very promise on.
    const sending: Promise<boolean> = Promise.resolve().then(() => run(() => callBack(sending)));
  }

  return (
    <>
      <TargetBrowser
        offerOf={offerForForwarding}
        placeholder="SEARCH_CONTACTS"
        renderTarget={(target) => (
          <ShareMediaComponent
            target={target}
            isItemSelected={isAmong(selected, target)}
            onPress={toggleItemSelection}
          />
        )}
      />
      {selected.length > 0 && (
        <footer className={styles.bar}>
          <div className={styles.chips}>
            {selected.map((target) => (
              <Chip
                key={target.chatId}
                target={target}
                onRemove={() => toggleItemSelection(target)}
              />
            ))}
          </div>
          <AppButton showLoader={isSending} onClick={send}>
            {translateText(selected.length > 1 ? "SEND_SEPARATELY" : "SEND")}
          </AppButton>
        </footer>
      )}
    </>
  );
}

/** Asks into which chats a forwarded or shared thing should go, and sends it there. */
export function ShareMediaModal(props: Props) {
  // Going back calls `callBack` without a promise, which tells the caller that nothing was sent
  // from here.
  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText(props.fromChat ? "FORWARD_TO" : "SELECT_CONTACTS")}
        showText
        onBack={() => props.callBack()}
      />
      <Picker {...props} />
    </Screen>
  );
}
