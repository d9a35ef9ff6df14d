import { smartParse } from "@/core/helpers/content";
import type { MessageRecord } from "@/wire/records/message";

/** The words of a text message. Official accounts wrap theirs in JSON, with a button beside them. */
export function textOf({ content }: Pick<MessageRecord, "content">): string {
  return smartParse(content, true);
}
