import { ExpectedError } from "@/wire/expected";
import { currentUserNumber } from "./account";
import { isConcealing, isShut, onConcealingBegun } from "./appLock";
import { onAccountLeft } from "./corvel/current";
import { createStore } from "./createStore";
import { isOutOfSight, watchSight } from "./sight";
import { translateText } from "./texts";

const APP_TITLE = "Yarvo";
/** Lets the code after `show` run, and the sheet it was called from start closing, first. */
const NOTICE_DELAY_MS = 100;
const TOAST_MS = 3000;

export interface AlertButton {
  text: string;
  style?: "default" | "cancel" | "destructive";
  /** `entered` is the text of the alert's field, empty when it has none. */
  onPress?: (entered: string) => void;
}

export interface AlertField {
  textType: "default" | "secure-text";
  keyboardType: "default" | "numeric" | "email";
}

export interface AlertContent {
  title: string;
  message: string;
  buttons: readonly AlertButton[];
  field?: AlertField;
  /** A tap outside closes it without pressing a button. */
  dismissible?: boolean;
  /** Names nobody, and so may be read by whoever stands at a lock: `plainAlerts`. */
  isPlain?: boolean;
  /** Runs however it is closed: by a button, a tap outside or the lock. */
  onClose?: () => void;
}

export interface AlertRequest extends AlertContent {
  id: number;
}

export interface ToastRequest {
  id: number;
  title: string;
  kind: "success" | "error" | "neutral";
  placement: "top" | "bottom";
}

/** Oldest first; the newest is drawn on top. */
export const alertRequests = createStore<readonly AlertRequest[]>([]);
export const toastRequest = createStore<ToastRequest | undefined>(undefined);

let lastId = 0;
let closeToast: (() => void) | undefined;

/** The result takes it away unanswered. */
function alert(content: AlertContent): () => void {
  const request = { ...content, id: ++lastId };
  alertRequests.set([...alertRequests.get(), request]);
  return () => answerAlert(request);
}

/**
 * The alerts that may be read now. Most come when some work has ended, and may name the account's people: once the
 * owner has left, they wait until he is back.
 */
export function readable(requests: readonly AlertRequest[]): readonly AlertRequest[] {
  return isShut() ? requests.filter(({ isPlain }) => isPlain) : requests;
}

/** Closes an alert, by one of its buttons or by none. Only the first answer counts. */
export function answerAlert(request: AlertRequest, button?: AlertButton, entered = ""): void {
  const waiting = alertRequests.get();
  if (!waiting.includes(request)) return;
  alertRequests.set(waiting.filter((other) => other !== request));
  button?.onPress?.(entered);
  request.onClose?.();
}

export function cancelButtonOf(request: AlertRequest): AlertButton | undefined {
  return request.buttons.find((button) => button.style === "cancel");
}

export interface Question {
  message: string;
  title?: string;
  confirmText?: string;
  cancelText?: string;
  style?: "default" | "destructive";
  noTitle?: boolean;
  /** Counts as a yes without showing anything. */
  skip?: boolean;
  isPlain?: boolean;
}

/** Resolves with the answer: true for yes, false for no. */
function ask(question: Question): Promise<boolean> {
  if (question.skip) return Promise.resolve(true);
  const title = question.noTitle ? "" : (question.title ?? "");
  const { message } = question;
  // A second tap, since nothing had happened yet, asks in place of the first.
  for (const earlier of alertRequests.get()) {
    const isSame = earlier.title === title && earlier.message === message;
    if (isSame) answerAlert(earlier, cancelButtonOf(earlier));
  }
  return new Promise((resolve) => {
    alert({
      title,
      message,
      isPlain: question.isPlain,
      buttons: [
        {
          text: question.cancelText || translateText("CANCEL"),
          style: "cancel",
          onPress: () => resolve(false),
        },
        {
          text: question.confirmText || translateText("OK"),
          style: question.style ?? "default",
          onPress: () => resolve(true),
        },
      ],
    });
  });
}

export class AlertCancelled extends ExpectedError {
  override name = "AlertCancelled";
}

/** As `ask`, but a no rejects with `AlertCancelled`, which ends the caller's chain of steps. */
async function confirm(question: Question): Promise<true> {
  if (await ask(question)) return true;
  throw new AlertCancelled("The question was answered with no");
}

export interface NoticeOptions {
  title?: string;
  buttonText?: string;
  noTitle?: boolean;
  /** What the button offers. Whatever has to happen in any case belongs in `onClose`. */
  onPress?: () => void;
  onClose?: () => void;
  isPlain?: boolean;
}

let dismissals = 0;

function show(message: string, options: NoticeOptions = {}): void {
  const before = dismissals;
  const account = currentUserNumber();
  setTimeout(() => {
    // The real account had it to say as a decoy opened, or as somebody signed it out.
    const isLeft = account !== "" && account !== currentUserNumber();
    const isTooLate = (isConcealing() && before !== dismissals) || isLeft;
    if (isTooLate && !options.isPlain) return options.onClose?.();
    alert({
      title: options.noTitle ? "" : options.title || APP_TITLE,
      message,
      buttons: [
        { text: options.buttonText || translateText("OK"), onPress: () => options.onPress?.() },
      ],
      dismissible: true,
      isPlain: options.isPlain,
      onClose: options.onClose,
    });
  }, NOTICE_DELAY_MS);
}

export interface Prompt extends Partial<AlertField> {
  title: string;
  message: string;
}

/** Resolves with the entered text, or with `undefined` when the person cancels. */
function inputAlert(prompt: Prompt): Promise<string | undefined> {
  const { title, message, textType = "default", keyboardType = "default" } = prompt;
  return new Promise((resolve) => {
    alert({
      title,
      message,
      field: { textType, keyboardType },
      buttons: [
        { text: translateText("CANCEL"), style: "cancel", onPress: () => resolve(undefined) },
        { text: translateText("OK"), onPress: resolve },
      ],
    });
  });
}

/**
 * Closes the toast and every waiting alert; questions are answered with no. For locking and signing out. Where another
 * account is about to come, what is plain may be about that one.
 */
function dismissAll({ sparesPlain = false } = {}): void {
  dismissals++;
  closeToast?.();
  for (const request of alertRequests.get()) {
    if (!sparesPlain || !request.isPlain) answerAlert(request, cancelButtonOf(request));
  }
}

/** A page has no other activities to close, so there is nothing to wait for. */
async function invalidate(): Promise<void> {}

export const alertService = {
  alert,
  ask,
  confirm,
  show,
  inputAlert,
  dismissAll,
  invalidate,
};

// The reverse PIN may have been entered on another device, with this one open.
onConcealingBegun(() => dismissAll());
// A sign-out takes seconds, in which its work goes on. With nobody signed in, there is no lock to hide its words.
onAccountLeft(() => dismissAll({ sparesPlain: true }));

/** For words that name nobody. A lock, and a page that stands in its place, show no others. */
export const plainAlerts = {
  ask: (question: Question) => ask({ ...question, isPlain: true }),
  show: (message: string, options?: NoticeOptions) => show(message, { ...options, isPlain: true }),
};

interface ToastOptions {
  placement?: "top" | "bottom";
  durationMs?: number;
  onClose?: () => void;
}

/**
 * Shows a toast, for three seconds unless told otherwise, in place of the one on screen. Its time begins
 * anew when whoever has left the app is back.
 */
export function showMessage(
  title: string,
  kind: ToastRequest["kind"] = "error",
  { placement = "bottom", durationMs = TOAST_MS, onClose }: ToastOptions = {},
): void {
  const closePrevious = closeToast;
  const request = { id: ++lastId, title, kind, placement };
  let timer: ReturnType<typeof setTimeout> | undefined;
  function startTime(): void {
    clearTimeout(timer);
    if (!isOutOfSight()) timer = setTimeout(close, durationMs);
  }
  const stop = watchSight(startTime);
  function close(): void {
    clearTimeout(timer);
    stop();
    if (toastRequest.get() === request) {
      closeToast = undefined;
      toastRequest.set(undefined);
    }
    onClose?.();
  }
  startTime();
  closeToast = close;
  toastRequest.set(request);
  closePrevious?.();
}
