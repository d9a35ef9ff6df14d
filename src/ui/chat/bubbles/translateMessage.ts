import { apiService } from "@/api";
import { dbService } from "@/db";
import type { MessageRecord } from "@/wire/records/message";
import { textOf } from "../text/textOf";

/** The server gets to read the text: call this only when the person has asked for it. */
export async function translateMessage(message: MessageRecord): Promise<void> {
  const account = message.isMessageFor;
  const reply = await apiService.translateTextToEnglish(textOf(message));
  // Read anew, or whatever reached the message during the wait would be undone.
  const stored = await dbService.getMessagebyCreated(message, account);
  if (stored?.content !== message.content) return;
  const { translatedText } = reply.data;
  await dbService.updateMessagebyId({ ...stored, translatedText }, account);
}
