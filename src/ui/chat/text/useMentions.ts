/*
 * Gives the mentions that can be read from a message at once, and replaces them when the slower
 * lookup of names is done.
 */
import { useEffect, useMemo, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { type Mentions, mentionsIn, resolveMentions } from "@/services/texts/mentions";
import type { MessageRecord } from "@/wire/records/message";

/** Undefined for a text without mentions. Whoever is new to this phone gets their name later. */
export function useMentions(message: MessageRecord): Mentions | undefined {
  // Kept with the content it was made for: once the text changes, the old names no longer fit and
  // `known` steps in.
  const [named, setNamed] = useState<{ content: string; mentions: Mentions | undefined }>();
  const known = useMemo(() => mentionsIn(message), [message]);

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

  return named?.content === message.content ? named.mentions : known;
}
