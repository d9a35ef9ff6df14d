import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { type Mentions, resolveMentions } from "@/services/texts/mentions";
import type { MessageRecord } from "@/wire/records/message";

/** Undefined for a text without mentions, and until the names have been looked up. */
export function useMentions(message: MessageRecord): Mentions | undefined {
  const [named, setNamed] = useState<{ content: string; mentions: Mentions | undefined }>();

  useEffect(() => {
    if (!message.metaData.isMentioned) return;
    let isWanted = true;
    const naming = resolveMentions(message).then((mentions) => {
      if (isWanted) setNamed({ content: message.content, mentions });
    });
    inBackground("Naming mentions", naming);
    return () => {
      isWanted = false;
    };
  }, [message]);

  return named?.content === message.content ? named.mentions : undefined;
}
