import { requireCurrentUser } from "@/core/account";
import { getUniqueMessageTime } from "@/core/clock";
import { isAwsRestricted } from "@/core/corvel/featureAccess";
import { globalState } from "@/core/globalState";
import { uuidv4 } from "@/core/helpers/random";
import { dbService } from "@/db";
import { cryptoService, socketService } from "@/transport";
import { EGroupEvents, EGroupTypes, EScoketEvents } from "@/wire/enums";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { MessageRecord } from "@/wire/records/message";
import { isAccepted } from "@/wire/socket/replies";
import { messagingPorts } from "../ports";
import { wireMessageOf } from "./envelope";
import { MessageRefusedError } from "./handOver";
import { requireMediaTransfer } from "./uploads";

export function encryptForGroup(message: string, sharedKey: string): Promise<string> {
  return cryptoService.encryptMessage({ message, secretKey: sharedKey });
}

/** Tells the server that this member has the message. */
export function emitRemoveUserFromPendingDownloads(message: MessageRecord): void {
  socketService.emitSocketEvent(EScoketEvents.REMOVE_USER_FROM_PENDING_DOWNLOADS, {
    messageId: message.bubbleMessageAddedTime,
    userNumber: requireCurrentUser(),
    sender: message.user,
    chatId: message.conversationId,
  });
}

/** The last step of resending to a group: `message` is encrypted, and its file uploaded, anew. */
export async function emitResendMessage(message: MessageRecord & { fileUrl?: string }) {
  const account = requireCurrentUser();
  const { conversationId: groupId, time, fileUrl } = message;
  try {
    const reply = await socketService.askServer(EGroupEvents.GROUP_CONFIG, {
      created: String(getUniqueMessageTime()),
      message: { ...wireMessageOf(message, account), time, fileUrl },
      type: EGroupTypes.RESEND_MESSAGE,
      groupId,
      isGroup: true,
    });
    if (!isAccepted(reply)) throw new MessageRefusedError("The server refused the message");
    await dbService.updateIsMessageDeliveredOnResend(message, account);
  } finally {
    delete globalState.activeResendMessages[message.created];
  }
}

/** Uploads a companion-app file, which is encrypted already, and sends its address to a group. */
export async function addVemmoMediaMessage(
  message: MessageRecord,
  group: ConversationRecord,
  file: { path: string; key: string },
): Promise<void> {
  const media = requireMediaTransfer();
  const { groups } = messagingPorts;
  if (!groups) throw new Error("Groups are not available yet");
  const { created, time } = message;
  const others = () => globalState.activelySendingMedia.filter((id) => id !== created);

  globalState.activelySendingMedia = [...others(), created];
  try {
    const { status, data: address } = await media.uploadMediaFile({
      key: "",
      path: file.path,
      url: `${globalState.apiUrls.fileUploader}/aws/uploadfile`,
      userNumber: requireCurrentUser(),
      uuid: uuidv4(),
      time,
      isAwsRestricted: isAwsRestricted(),
    });
    if (status !== "ok") throw new Error("The file could not be uploaded");
    const content = await encryptForGroup(address, group.sharedKey);
    if (await media.checkIfMessageDeleted(message, address)) return;
    const uploaded = { ...message, content, isMediaUploaded: true };
    await groups.emitMessageToServer(uploaded, group, { vemmoKey: file.key });
  } finally {
    globalState.activelySendingMedia = others();
  }
}
