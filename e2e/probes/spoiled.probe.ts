import { sendText } from "@/messaging/send/text";
import { hasTrait, typesWith } from "@/wire/messageTypes";

const SPOILED = ["{}", "[]", "null", '"x"', '{"text":[1]}'];

/** As a friend's app may send them: each type that travels without a file, and a reply that quotes it. */
export async function sendSpoiled(to: string): Promise<void> {
  for (const type of typesWith("content").filter((it) => !hasTrait(it, "uploaded"))) {
    for (const text of SPOILED) {
      const { message } = await sendText({ to, text, type });
      await sendText({ to, text: type, metaData: { replyingTo: message.created } });
    }
  }
}
