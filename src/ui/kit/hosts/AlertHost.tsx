/*
 * Draws the requests waiting in the `alertRequests` store as dialogs of rank "front" and sends the
 * pressed button, with any typed text, back through `answerAlert`. On each render the host
 * compares the waiting requests with its own `shown` list: new ones are appended, and ones no
 * longer waiting stay with `isOpen` false until their dialog reports `onClosed`. While the app is
 * shut, those are dropped without that wait.
 */
import { useLayoutEffect, useState, useSyncExternalStore } from "react";
import {
  type AlertButton,
  type AlertRequest,
  alertRequests,
  answerAlert,
  cancelButtonOf,
  readable,
} from "@/core/alerts";
import { isShut, subscribeToLock } from "@/core/appLock";
import { useStore } from "@/core/createStore";
import { AppButton } from "../buttons/AppButton";
import { TextField } from "../fields/TextField";
import { takeTypedOn } from "../gestures/typedOn";
import { Dialog } from "../layers/Dialog";
import styles from "./hosts.module.css";

/**
 * The order of the checks matters: a destructive button is "danger" even when it stands alone. Of
 * Cancel and OK, the last, OK, becomes "main" and Cancel "soft"; if the cancel-styled one comes
 * last, neither is "main".
 */
function variantOf(button: AlertButton, buttons: readonly AlertButton[]) {
  if (button.style === "destructive") return "danger";
  if (buttons.length === 1) return "main";
  return button.style !== "cancel" && button === buttons.at(-1) ? "main" : "soft";
}

interface AlertProps {
  request: AlertRequest;
  isOpen: boolean;
  onClosed(): void;
}

function Alert({ request, isOpen, onClosed }: AlertProps) {
  const [entered, setEntered] = useState("");
  const { title, message, buttons, field } = request;
  const cancel = cancelButtonOf(request);
  const close = () => answerAlert(request, cancel);
  // A notice has nothing else to press, and Enter should do.
  const isNotice = buttons.length === 1 && !field;
  // React runs what `takeTypedOn` returns as the cleanup, so it ends once the notice closes or
  // unmounts.
  useLayoutEffect(() => {
    if (isOpen && isNotice) return takeTypedOn(["keydown"], ({ key }) => key !== "Escape");
  }, [isOpen, isNotice]);

  return (
    <Dialog
      open={isOpen}
      onClosed={onClosed}
      rank="front"
      role="alertdialog"
      data-testid="alert"
      label={title || message}
      title={title}
      message={message}
      insistent={!request.dismissible}
      onClose={request.dismissible || cancel ? close : undefined}
      buttons={buttons.map((button) => (
        <AppButton
          key={button.text}
          variant={variantOf(button, buttons)}
          autoFocus={isNotice}
          onClick={() => answerAlert(request, button, entered)}
        >
          {button.text}
        </AppButton>
      ))}
    >
      {field && (
        <TextField
          autoFocus
          className={styles.alertField}
          label={title || message}
          placeholder=""
          type={field.textType === "secure-text" ? "password" : "text"}
          inputMode={field.keyboardType === "default" ? undefined : field.keyboardType}
          value={entered}
          onChangeText={setEntered}
          onSubmitEditing={() => answerAlert(request, buttons.at(-1), entered)}
        />
      )}
    </Dialog>
  );
}

/** Each alert is a layer of its own, so one that the lock has covered can't hold up the lock's. */
export function AlertHost() {
  const requests = useStore(alertRequests);
  const isClosed = useSyncExternalStore(subscribeToLock, isShut);
  const waiting = readable(requests);
  // Alerts that have been answered too, until they have left. At a lock they go at once.
  const [shown, setShown] = useState(waiting);
  const kept = isClosed ? shown.filter((request) => waiting.includes(request)) : shown;
  const added = waiting.filter((request) => !shown.includes(request));
  // Setting state while rendering makes React render again at once; the condition ends that, since
  // the next pass finds nothing to add or drop. With A and B shown and B and C waiting, the list
  // becomes A, B, C, or B, C while shut.
  if (added.length > 0 || kept.length < shown.length) setShown([...kept, ...added]);
  return shown.map((request) => (
    <Alert
      key={request.id}
      request={request}
      isOpen={waiting.includes(request)}
      onClosed={() => setShown((others) => others.filter((other) => other !== request))}
    />
  ));
}
