/*
 * Checks questions, notices and toasts through the stores they fill, without drawing anything;
 * `press` plays the person who answers. The stores and the lock are shared by all the tests here,
 * so a test that leaves alerts or a lock behind has to undo that itself. Notices and toasts run on
 * timers, which is why their tests switch to fake time before they call anything.
 */
import { afterEach, expect, test, vi } from "vitest";
import {
  AlertCancelled,
  alertRequests,
  alertService,
  answerAlert,
  plainAlerts,
  readable,
  showMessage,
  toastRequest,
} from "./alerts";
import { setConcealing, setPinLockShown } from "./appLock";
import { merge } from "./corvel/current";
import { globalState } from "./globalState";

/**
 * Answers the newest alert, and throws when it lacks the button, so a missing alert fails here and
 * not as a promise that never settles.
 */
function press(text: string): void {
  const request = alertRequests.get().at(-1);
  const button = request?.buttons.find((candidate) => candidate.text === text);
  if (!request || !button) throw new Error(`No alert offers "${text}"`);
  answerAlert(request, button);
}

afterEach(() => vi.useRealTimers());

test("confirm ends by yes, by no, or unasked", async () => {
  const agreed = alertService.confirm({ message: "Erase?", confirmText: "Erase" });
  press("Erase");
  await expect(agreed).resolves.toBe(true);

  const refused = alertService.confirm({ message: "Erase?" });
  press("Cancel");
  await expect(refused).rejects.toBeInstanceOf(AlertCancelled);

  await expect(alertService.confirm({ message: "Erase?", skip: true })).resolves.toBe(true);
  expect(alertRequests.get()).toEqual([]);
});

test("a second tap on a slow phone asks once, and its answer holds", async () => {
  const [first, second] = [1, 2].map(() => plainAlerts.ask({ message: "Log out?" }));
  press("OK");
  // The second question has the same title and message, so it answers the first with its cancel
  // button: false. OK then reaches the second: true.
  expect([alertRequests.get(), await first, await second]).toEqual([[], false, true]);
});

test("dismissing everything says no, and leaves nobody waiting and nothing to read", async () => {
  showMessage("Forwarded to Ada", "success");
  const answers = Promise.all([
    alertService.ask({ message: "Erase?" }),
    alertService.inputAlert({ title: "Name", message: "" }),
  ]);
  // Dismissing presses each alert's cancel button, which gives false for the question and
  // `undefined` for the input.
  alertService.dismissAll();
  expect(await answers).toEqual([false, undefined]);
  expect(toastRequest.get()).toBeUndefined();
});

test("a reverse PIN that was entered on another device leaves nothing to read here either", async () => {
  showMessage("Forwarded to Ada", "success");
  const answer = alertService.ask({ message: "Block Ada?" });
  setConcealing(true);
  expect([alertRequests.get(), toastRequest.get()]).toEqual([[], undefined]);
  expect(await answer).toBe(false);
  setConcealing(false);
});

test("at a lock nobody reads what the account has to say, and its owner does once he is back", () => {
  vi.useFakeTimers();
  setPinLockShown(true);
  alertService.show("Messages in Climbers were erased.");
  plainAlerts.show("Wrong PIN");
  vi.runAllTimers();
  const read = () => readable(alertRequests.get()).map(({ message }) => message);
  // The other notice is only held back by `readable`; it stays in the store and regains its place,
  // as the oldest, once the lock is gone.
  expect(read()).toEqual(["Wrong PIN"]);
  setPinLockShown(false);
  expect(read()).toEqual(["Messages in Climbers were erased.", "Wrong PIN"]);
  alertService.dismissAll();
});

test("whoever logs the account out at its lock reads nothing that it had to say meanwhile", () => {
  vi.useFakeTimers();
  const signIn = (userNumber: string | null) => {
    // Both are needed: a notice compares `currentUser` before and after its delay, while the
    // dismissal on leaving an account follows the state that `merge` changes.
    globalState.currentUser = userNumber;
    merge({ userNumber });
  };
  signIn("111222333");
  setPinLockShown(true);
  showMessage("Forwarded to Ada", "success");
  alertService.alert({ title: "", message: "Erase Climbers?", buttons: [] });
  alertService.show("Ada takes no messages.");
  plainAlerts.show("Logged out");
  // The sign-out falls within the notices' 100 ms delay. Ada's notice then finds another account
  // and is dropped, while the plain one still appears.
  signIn(null);
  setPinLockShown(false);
  vi.runAllTimers();
  const read = readable(alertRequests.get()).map(({ message }) => message);
  expect([read, toastRequest.get()]).toEqual([["Logged out"], undefined]);
  alertService.dismissAll();
});

test("what follows a notice comes without its button too", () => {
  vi.useFakeTimers();
  const goOn = vi.fn();
  const offered = vi.fn();
  alertService.show("Linked", { onClose: goOn, onPress: offered });
  vi.runAllTimers();
  // The notice's only button isn't of the cancel style, so none is pressed and just `onClose`
  // runs.
  alertService.dismissAll();
  expect(goOn).toHaveBeenCalledOnce();
  expect(offered).not.toHaveBeenCalled();
});

test("a toast replaces the one before and has its full time", () => {
  vi.useFakeTimers();
  const onClose = vi.fn();
  showMessage("First", "error", { onClose });
  vi.advanceTimersByTime(2000);
  showMessage("Second", "success");
  expect(onClose).toHaveBeenCalledOnce();

  // "Second" came at 2000 ms, so it is still there at 4000 and gone at 5000. A timer left over
  // from "First" would have fired at 3000.
  vi.advanceTimersByTime(2000);
  expect(toastRequest.get()?.title).toBe("Second");
  vi.advanceTimersByTime(1000);
  expect(toastRequest.get()).toBeUndefined();
  expect(onClose).toHaveBeenCalledOnce();
});

test("a toast that comes while nobody can read it has its time afterwards", () => {
  vi.useFakeTimers();
  setPinLockShown(true);
  showMessage("Couldn’t share the file");
  // The minute uses up nothing, as no timer runs while the toast is out of sight. The full 3000 ms
  // start with the unlocking.
  vi.advanceTimersByTime(60_000);
  setPinLockShown(false);
  vi.advanceTimersByTime(2000);
  expect(toastRequest.get()?.title).toBe("Couldn’t share the file");
  vi.advanceTimersByTime(1000);
  expect(toastRequest.get()).toBeUndefined();
});
