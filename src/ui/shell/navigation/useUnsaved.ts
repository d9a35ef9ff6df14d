import { useRef } from "react";
import { alertService } from "@/core/alerts";
import type { ModalName } from "@/core/modals";
import { translateText } from "@/core/texts";
import { useSpared } from "../modals/filled";
import { useBackHandler, useQuietFocusEffect } from "./place";

interface Editing {
  isChanged: boolean;
  /** False while nobody would miss what is there, or it is on its way already. */
  asks?: boolean;
  /** Where there is a "Save", the question offers it too. */
  save?(): void;
  /** As the header's back control does; absent where there is nothing to go back to. */
  leave: (() => void) | undefined;
}

/**
 * For a page whose entries count only once they are saved or sent: it asks before they are lost. The result is for the
 * header's back control. Only a "Cancel" beside a "Save" means it, and leaves at once: what was there before stays.
 */
export function useUnsaved({
  isChanged,
  asks = true,
  save,
  leave,
}: Editing): (() => void) | undefined {
  const closeQuestion = useRef<() => void>(undefined);
  // None of the buttons is for "cancel": a lock that closes the question must not answer it.
  function ask(): void {
    closeQuestion.current?.();
    closeQuestion.current = alertService.alert({
      title: translateText(save ? "SAVE_CHANGES_QUESTION" : "DISCARD_QUESTION"),
      message: "",
      buttons: save
        ? [
            { text: translateText("DISCARD"), style: "destructive", onPress: leave },
            { text: translateText("SAVE"), onPress: save },
          ]
        : [
            { text: translateText("NO") },
            { text: translateText("YES"), style: "destructive", onPress: leave },
          ],
      dismissible: true,
    });
  }
  // The page may go by itself, with a group that has ended, or a tapped message may open over it.
  useQuietFocusEffect(() => () => closeQuestion.current?.());
  const wouldLose = isChanged && asks && leave !== undefined;
  useBackHandler(() => {
    if (wouldLose) ask();
    return wouldLose;
  });
  return wouldLose ? ask : leave;
}

/**
 * The same for a modal in which somebody writes, chooses or records what is stored nowhere else. Once it is changed,
 * neither a lock nor a tapped message closes it either.
 */
export function useFilled(name: ModalName, editing: Editing): (() => void) | undefined {
  useSpared(name, editing.isChanged);
  return useUnsaved(editing);
}
