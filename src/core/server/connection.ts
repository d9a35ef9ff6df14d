import { alertService } from "../alerts";
import { isSocketConnected } from "../state/socket";
import { translateText } from "../texts";

/** For actions that can't be queued: says so to the person while there is no connection. */
export function requireSocketConnection(): boolean {
  if (isSocketConnected()) return true;
  alertService.show(translateText("REQUIRES_INTERNET_CONNECTION"));
  return false;
}
