import { currentAccount } from "../engine/account";
import { insertRow, updateRows } from "../engine/execute";
import type { Values } from "../engine/statements";

/** An invitation link that was opened on this device; `created` identifies it. */
export type LaunchLink = Omit<Values<"launchLinks">, "launchLinkId" | "isGroup" | "groupInfo">;

/** Passes over the user's own invitations and links that are already stored. */
export async function addLaunchLink(link: LaunchLink): Promise<void> {
  if (!link.created || !link.invitationBy || link.invitationBy === currentAccount()) return;
  const values = { ...link, launchLinkId: undefined, isGroup: undefined, groupInfo: undefined };
  await insertRow("launchLinks", values, { onConflict: "ignore" });
}

export async function markLaunchLinkProcessed(created: string): Promise<void> {
  await updateRows("launchLinks", { isProcessed: true, isProcessedOnce: true }, { created });
}
