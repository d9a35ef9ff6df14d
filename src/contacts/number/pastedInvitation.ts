import type { ClipboardEvent } from "react";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { translateText } from "@/core/texts";
import { getURLData } from "@/services/links/invitations";
import { invitationIn } from "@/services/links/ownLinks";

/**
 * Follows an invitation that is pasted in place of a number: an iPhone opens no link in the installed
 * app. Its digits would be somebody else's number. `leave` closes the screen of the field.
 */
export function followPasted(event: ClipboardEvent, leave: (() => void) | undefined): void {
  const link = invitationIn(event.clipboardData.getData("text"));
  if (!link) return;
  event.preventDefault();
  // The same answer as for every number: another one would tell of the real account.
  if (isConcealing()) {
    alertService.show(translateText("SOMETHING_WENT_WRONG"));
    return;
  }
  leave?.();
  void getURLData(link);
}
