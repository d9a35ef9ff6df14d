import type { ClipboardEvent } from "react";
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
  leave?.();
  void getURLData(link);
}
