/*
 * Takes an account off the device after a confirmation, with a spinner while it runs and an alert
 * for the outcome. The popup's two buttons are turned into one promise.
 */
import { alertFailure } from "@/api/tellFailure";
import { plainAlerts } from "@/core/alerts";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { removeAccount } from "@/services/session/removeAccount";

function confirmRemoval(quon: string): Promise<boolean> {
  return new Promise((resolve) => {
    // Builds the handler for one button. It closes the popup before it resolves, so the popup is
    // gone when the spinner starts.
    const answer = (isConfirmed: boolean) => () => {
      emitModalData("YarvoPopUpModal", false);
      resolve(isConfirmed);
    };
    const props = { quon, cancelCallback: answer(false), confirmCallback: answer(true) };
    emitModalData("YarvoPopUpModal", true, props);
  });
}

/** Asks, takes an account that isn't signed in off this device with all its data, and says how it went. */
export async function askToRemoveAccount(userNumber: string): Promise<boolean> {
  // False stands for a refusal as well as a failure; only a finished removal gives true.
  if (!(await confirmRemoval(userNumber))) return false;
  try {
    await withMainSpinner(() => removeAccount(userNumber));
  } catch (error) {
    alertFailure("Removing an account", error, translateText("SOMETHING_WENT_WRONG"));
    return false;
  }
  plainAlerts.show(translateText("QUONS_REMOVED_SUCCESSFULLY"));
  return true;
}
