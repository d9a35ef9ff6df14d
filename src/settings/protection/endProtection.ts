import { askForPin } from "@/account/ownerHere/askForPin";
import { navigationEmit } from "@/core/navigation";
import { type Protection, setProtection } from "@/services/security/protections";
import { attemptHere } from "../page/changeSetting";

/** The owner relies on it when somebody else has the phone, and that may be who holds it now. */
export function endProtection(name: Protection): void {
  async function end(): Promise<void> {
    await setProtection(name, false);
    navigationEmit({ type: "goback" });
  }
  askForPin(() => void attemptHere("Switching a protection off", end));
}
