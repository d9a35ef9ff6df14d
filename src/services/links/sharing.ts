import { apiService } from "@/api";
import { failWhileConcealing } from "@/api/requests/userForms";
import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { alertService, showMessage } from "@/core/alerts";
import { prefs } from "@/core/prefs";
import { whileAway } from "@/core/state/away";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { groupEngine } from "@/messaging/engines";
import { ExpectedError } from "@/wire/expected";
import type { ChatDetails } from "@/wire/records/conversation";
import { showMainSpinner, withMainSpinner } from "../device/spinner";

/** The server sends these in the person's language; ours stand in until it has. */
function shareText(key: "SHARE_URL_TEXT" | "GROUP_LINK_INVITE_TEXT", name = ""): string {
  const sent = prefs[key].get();
  return sent ? sent.replace("{0}", () => name) : translateText(key, name);
}

/** Over a slow line the browser may have forgotten the tap, so the person is asked for another. */
async function throughSheet<Outcome>(open: () => Promise<Outcome>): Promise<Outcome | "cancelled"> {
  const outcome = await whileAway("shareSheet", open);
  if (outcome !== "late") return outcome;
  showMainSpinner(false);
  const question = {
    message: translateText("READY_TO_SHARE"),
    confirmText: translateText("SHARE"),
  };
  if (!(await alertService.ask(question))) return "cancelled";
  const second = await whileAway("shareSheet", open);
  if (second === "late") throw new ExpectedError("The browser lets nothing be shared.");
  return second;
}

async function share(text: string, link: string): Promise<void> {
  const outcome = await throughSheet(() => device.links.share({ text: `${text}\n\n${link}` }));
  if (outcome === "copied") showMessage(translateText("LINK_COPIED"), "neutral");
}

/** The text beside the picture of one's own QR code. */
export const textWithOwnCode = (link: string) => `${shareText("SHARE_URL_TEXT")}\n\n${link}\n`;

/** Offers a picture with words beside it through the share sheet. */
export async function sharePicture(picture: File, text: string): Promise<void> {
  const outcome = await throughSheet(() => device.links.shareFile(picture, text));
  if (outcome === "saved") {
    showMessage(translateText("SAVED_TO", translateText("DOWNLOADS")), "success");
  }
}

/**
 * Offers a new personal invitation through the share sheet. Never rejects. Whoever follows it becomes a
 * contact of the real account, so there is none after the decoy PIN.
 */
export async function createShareUrl(): Promise<void> {
  try {
    failWhileConcealing();
    await withMainSpinner(async () =>
      share(shareText("SHARE_URL_TEXT"), (await apiService.createShareURL()).data),
    );
  } catch (error) {
    alertFailure("Sharing an invitation", error);
  }
}

/** Asks the server for one if there is none yet. */
export async function inviteLinkOf(group: ChatDetails): Promise<string | undefined> {
  if (group.inviteLink) return group.inviteLink;
  const account = currentUserNumber();
  const inviteLink = (await groupEngine.ask((groups) => groups.getGrouplink(group)))?.data;
  if (inviteLink) await dbService.updateConversationsbyId(group.chatId, { inviteLink }, account);
  return inviteLink;
}

/** Offers a group's invitation through the share sheet. Never rejects. */
export async function createShareUrlForGroup(chatId: string): Promise<void> {
  try {
    await withMainSpinner(async () => {
      const group = await dbService.getConversationsbyId(chatId);
      const link = group && (await inviteLinkOf(group));
      if (!group || !link) return alertService.show(translateText("GROUP_LINK_UNAVAILABLE"));
      await share(shareText("GROUP_LINK_INVITE_TEXT", group.groupName), link);
    });
  } catch (error) {
    alertFailure("Sharing a group's invitation", error);
  }
}
