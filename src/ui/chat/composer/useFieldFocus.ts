import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from "react";
import { EListners } from "@/core/channels";
import { chatInFront } from "@/core/state/chatInFront";
import { subscribeToLayers, topLayerElement } from "@/ui/kit/layers/layerStack";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { leaveField, wasLeftInField } from "@/ui/shell/keyboard";
import { useChat } from "../session/context";
import { useIsOfflineLocked } from "../session/useIsOfflineLocked";
import { useStrayKeys } from "../text/useStrayKeys";

/**
 * The field takes the caret for a reply, an edit or a text after an unanswered call, back from a
 * person who left the app while typing or whom the offline lock interrupted, for what is typed or
 * pasted beside it, and where there is a mouse, from the start.
 */
export function useFieldFocus() {
  const ref = useRef<HTMLTextAreaElement>(null);
  const subject = useChat(
    ({ editing, replyingTo, isReplyResumed }) =>
      (editing ?? (isReplyResumed ? null : replyingTo))?.id,
  );
  const chatId = useChat((state) => state.chatId);
  const isInFront = useChat((state) => state.isInFront);
  const isCovered = useSyncExternalStore(subscribeToLayers, () => topLayerElement() !== undefined);
  const isOfflineLocked = useIsOfflineLocked();
  const isDue = useRef(false);
  /** A text after an unanswered call may be asked for before the chat is painted. */
  const isTextDue = useRef(false);

  // Runs ahead of the layout's own effect, which takes the field out of the document.
  useLayoutEffect(() => {
    if (!isOfflineLocked || document.activeElement !== ref.current) return;
    leaveField();
    return () => {
      isDue.current = true;
    };
  }, [isOfflineLocked]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new subject asks for the caret
  useEffect(() => {
    isDue.current = isInFront;
  }, [subject, isInFront]);

  useEffect(() => {
    const field = ref.current;
    if (!field || !isInFront || isCovered || isOfflineLocked || !isDue.current) return;
    // A frame later the menu or the lock that has closed has given its focus back.
    const frame = requestAnimationFrame(() => {
      isDue.current = false;
      const goesOn = wasLeftInField(field);
      const isAsked = subject !== undefined || isTextDue.current;
      isTextDue.current = false;
      if (!goesOn && !isAsked && !matchMedia("(pointer: fine)").matches) return;
      const end = field.value.length;
      if (!goesOn && document.activeElement !== field) field.setSelectionRange(end, end);
      field.focus({ preventScroll: true });
    });
    return () => cancelAnimationFrame(frame);
  }, [subject, isInFront, isCovered, isOfflineLocked]);

  useStrayKeys(ref);
  useLocalEvent(EListners.callNotAnswredListner, ({ type }) => {
    if (type !== "Message" || chatInFront.get() !== chatId) return;
    if (isInFront) ref.current?.focus({ preventScroll: true });
    else isTextDue.current = true;
  });
  return ref;
}
