import { isImageOrVideo, parseImageVideoContent } from "@/core/helpers/content";
import { mentionedNumbers, resolveMentions } from "@/services/texts/mentions";
import type { MessageRecord } from "@/wire/records/message";
import { type Composition, compositionOf } from "./composition";

/** What can be edited of a message: its words, or the caption of its picture. */
export function editableText({ type, content }: MessageRecord): string {
  return isImageOrVideo(type) ? (parseImageVideoContent(content)?.text ?? "") : content;
}

/** The text with names in place of its mention tokens; `undefined` where it has none. */
export async function withNamedMentions(message: MessageRecord): Promise<Composition | undefined> {
  const content = editableText(message);
  const mentions = await resolveMentions({ ...message, content });
  if (!mentions) return undefined;
  const numbers = mentionedNumbers(content);
  return compositionOf(
    mentions.contentWithoutNames.flatMap((piece, at) => {
      const [userNumber, name] = [numbers[at], mentions.userNames[at]];
      return userNumber && name ? [piece, { userNumber, userName: name.slice(1) }] : [piece];
    }),
  );
}
