/** The composer's way to the voice bar, whose code loads at first use. */
import { type ReactNode, useEffect } from "react";
import { alertService, showMessage } from "@/core/alerts";
import { onChatChange } from "@/core/chats/chatChanges";
import { hasVoiceDraft } from "@/core/chats/drafts";
import { createStore, useStore } from "@/core/createStore";
import { logFailure } from "@/core/debugLog";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { useIsFocused } from "@/ui/shell/navigation/place";
import { ViewLoadError } from "@/ui/shell/views/lazyView";
import { EMsgTypes } from "@/wire/enums";
import { loadBubblesFor } from "../session/bubbleLoaders";
import { useChat, useChatSession } from "../session/context";
import { mayWrite } from "../session/sending";
import type { ChatSession } from "../session/types";

const loaded = createStore<typeof import("../media/voice") | undefined>(undefined);

async function load() {
  try {
    loaded.set(await import("../media/voice"));
  } catch (cause) {
    logFailure("Loading the voice bar", new ViewLoadError(String(cause), { cause }));
    showMessage(translateText("VOICE_NOTES_NOT_LOADED"), "neutral");
  }
  return loaded.get();
}

function isAtField({ get, kind }: ChatSession): boolean {
  const { isInFront, editing, search, voiceBar } = get();
  return (
    isInFront && !editing && !search.isOpen && !voiceBar && kind.footerFace(get()) === "composer"
  );
}

export async function _startVoiceRecording(session: ChatSession): Promise<void> {
  const voice = await load();
  if (!voice) return;
  const refusal = voice.refusalToRecord(session.get());
  if (refusal) return alertService.show(refusal);
  // The person may have moved on while the browser asked.
  if (!mayWrite(session) || !(await voice.obtainMicrophone()) || !isAtField(session)) return;
  // A call may have come, too.
  if (isInCall()) return;
  const { chatId, me } = session.get();
  session.set({ voiceBar: hasVoiceDraft(chatId, me) ? "draft" : "microphone" });
  void loadBubblesFor([{ type: EMsgTypes.voice }]);
}

/** The bar, while a note is recorded or waits. It gives way to an edit and to another screen. */
export function useVoiceBar(isEditing: boolean): ReactNode {
  const session = useChatSession();
  const hasRoom = useIsFocused() && !isEditing;
  const from = useChat(({ voiceBar }) => voiceBar);
  const voice = useStore(loaded);

  useEffect(() => {
    if (!hasRoom) return;
    function showDraft(): void {
      const { voiceBar, chatId, me } = session.get();
      if (voiceBar || !hasVoiceDraft(chatId, me)) return;
      session.set({ voiceBar: "draft" });
      void load();
    }
    showDraft();
    // What is recorded after a call is the draft of the chat under it.
    const stop = onChatChange(session.get().chatId, showDraft, { parts: ["preview"] });
    return () => {
      stop();
      session.set({ voiceBar: null });
    };
  }, [hasRoom, session]);

  return hasRoom && from && voice ? <voice.VoiceChangerComponent from={from} /> : undefined;
}
