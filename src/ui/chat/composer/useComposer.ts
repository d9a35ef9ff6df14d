/*
 * Makes one composer for the chat and ties it to the page's life. The message being edited is
 * handed on from the chat's state, and an edit is gone on with once the chat takes edits. Drafts
 * are restored with the focus, and saved when the focus goes or the app stops being active.
 */
import { useEffect, useLayoutEffect, useState } from "react";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useQuietFocusEffect } from "@/ui/shell/navigation/place";
import { EMsgTypes } from "@/wire/enums";
import { useChat, useChatSession } from "../session/context";
import { keepAnswered } from "./answered";
import { type Composer, createComposer } from "./composer";

/** This chat's composer, kept in step with its editing, its focus and the app's state. */
export function useComposer(): Composer {
  const session = useChatSession();
  const editing = useChat((state) => state.editing);
  const takesEdits = useChat((state) => session.kind.takesChange(state, EMsgTypes.editMessage, []));
  // The initializer runs at the first rendering only, so later ones get the same composer, with
  // the chatId and me read then.
  const [composer] = useState(() => {
    const { chatId, me } = session.get();
    return createComposer({ ...session, chatId, me });
  });

  useLayoutEffect(() => keepAnswered(session), [session]);
  useLayoutEffect(() => composer.setEditing(editing), [composer, editing]);
  useEffect(() => {
    // An edit would cover the message that somebody has looked for.
    if (!takesEdits || session.get().search.hits.length > 0) return;
    inBackground("Going on with an edit", composer.resumeEdit());
  }, [composer, session, takesEdits]);
  useQuietFocusEffect(() => {
    composer.restoreDraft();
    return composer.saveDraft;
  });
  useLocalEvent(EListners.appStateListner, (state) => {
    if (state !== "active") composer.saveDraft();
  });
  return composer;
}
