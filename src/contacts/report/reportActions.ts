/*
 * Runs the flows that report or block somebody. The exported report functions choose what is
 * reported and how the person is cut off; `report` then opens the ReportUser modal, waits for its
 * answer, cuts the person off and confirms. The boolean from the cut-off decides whether pressing
 * OK also navigates. `askToBlock` goes without a report and asks a question first.
 */
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { justBlockUser } from "@/messaging/control/friends/blocking";
import { createChatID } from "@/messaging/friends/lookup";
import { cutOffWarning, removeFriend } from "@/services/contacts/removal";
import { withMainSpinner } from "@/services/device/spinner";
import { formatNumber } from "@/wire/numbers";
import type { ChatDetails } from "@/wire/records/conversation";

const closeSheet = () => emitModalData("MessageReportModal", false);
const leaveChat = () => navigationEmit({ type: "poptotop" });

/** True once the server has blocked the person; else the failure has been shown. */
async function block(userNumber: string): Promise<boolean> {
  try {
    await withMainSpinner(() => justBlockUser({ userNumber }));
    return true;
  } catch (error) {
    alertFailure("Blocking a sender", error);
    return false;
  }
}

/**
 * Skips the removal's own question, since the form has already shown the warning. Any status but
 * "ok" counts as not cut off.
 */
async function terminate(userNumber: string): Promise<boolean> {
  const removal = await withMainSpinner(() => removeFriend({ userNumber }, { skipConfirm: true }));
  return removal.status === "ok";
}

type Reported = Pick<
  PropsOfModal<"ReportUser">,
  "userNumber" | "reportModule" | "reportIdentifier" | "groupName" | "warning"
>;

function report(
  reported: Reported,
  cutOff: (userNumber: string) => Promise<boolean>,
  onPress = leaveChat,
): void {
  emitModalData("ReportUser", true, {
    ...reported,
    async callback(answer) {
      // The form closes whatever the answer, but only "REPORTED" goes on to cut the person off.
      emitModalData("ReportUser", false);
      if (answer !== "REPORTED") return;
      const isCutOff = await cutOff(reported.userNumber);
      const button = { text: translateText("OK"), style: "cancel" as const };
      // However it is closed: nothing is left to do in the chat. A failure to cut the person off has been
      // said, but the report is made, and a second try would repeat it.
      const buttons = [isCutOff ? { ...button, onPress } : button];
      alertService.alert({ title: "Yarvo", message: translateText("ALERT7"), buttons });
    },
  });
}

/**
 * The identifier is that of the chat, made from the sender's number, and not that of a single
 * message.
 */
const senderOfMessage = (userNumber: string): Reported => ({
  userNumber,
  reportModule: "message",
  reportIdentifier: createChatID(userNumber),
});

export function reportAndBlock(userNumber: string): void {
  closeSheet();
  report(senderOfMessage(userNumber), block);
}

export function reportAndTerminate(userNumber: string): void {
  closeSheet();
  report({ ...senderOfMessage(userNumber), warning: cutOffWarning(userNumber) }, terminate);
}

/** From a person's profile. */
export function reportAndBlockContact(userNumber: string): void {
  report({ userNumber, reportModule: "user", reportIdentifier: userNumber }, block);
}

/** From the group's page. Its creator answers for it, and nobody is blocked. */
export function reportGroup({ chatId, creator, groupName }: ChatDetails): void {
  const reported = {
    userNumber: creator,
    reportModule: "group",
    reportIdentifier: chatId,
    groupName,
  } as const;
  // The constant true stands for a cut-off that has nothing to do, so OK always gets its
  // `onPress`, which here goes back one step instead of to the top.
  report(
    reported,
    async () => true,
    () => navigationEmit({ type: "goback" }),
  );
}

export async function askToBlock(userNumber: string): Promise<void> {
  // With `||`, an empty saved name gives way to the formatted number too.
  const name = dbService.getFriendInPreferences(userNumber)?.userName || formatNumber(userNumber);
  const isWanted = await alertService.ask({
    message: translateText("ARE_YOU_SURE_YOU_WANT_TO_BLOCK_THIS_USER", name),
    confirmText: translateText("BLOCK"),
    style: "destructive",
  });
  if (!isWanted) return;
  closeSheet();
  // After a failed block the person stays in the chat, as `block` has already shown why.
  if (await block(userNumber)) leaveChat();
}
