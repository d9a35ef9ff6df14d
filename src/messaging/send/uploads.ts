/** Small operations around files and their encryption. */

import { cryptoService } from "@/transport";

/** A copy of the message with its content encrypted. */
export async function encryptMessage<Message extends { content: string }>(
  message: Message,
  secretKey: string,
): Promise<Message> {
  const content = await cryptoService.encryptMessage({ message: message.content, secretKey });
  return { ...message, content };
}
