import { use, useEffect, useRef } from "react";
import { alertService } from "@/core/alerts";
import type { ModalName } from "@/core/modals";
import { translateText } from "@/core/texts";
import { useSpared } from "../modals/filled";
import { PlaceContext } from "../views/placeContext";
import { useBackHandler, useQuietFocusEffect } from "./place";
import { noteUnsaved } from "./unsaved";

interface Editing {
  isChanged: boolean;
  /** False while nobody would miss what is there, or it is on its way already. */
  asks?: boolean;
  /** Where there is a "Save", the question offers it too. Once all is saved, `goOn` leads where the person was going. */
  save?(goOn: () => void): void;
  /** As the header's back control does; absent where there is nothing to go back to. */
  leave: (() => void) | undefined;
}

/** Like `useUnsaved`, for a page that also leads on to something behind it: `leaveFor` asks, leaves and goes there. */
export function useWaysOut({ isChanged, asks = true, save, leave }: Editing) {
  const closeQuestion = useRef<() => void>(undefined);
  // None of the buttons is for "cancel": a lock that closes the question must not answer it.
  function ask(goOn = leave ?? (() => {})): void {
    closeQuestion.current?.();
    closeQuestion.current = alertService.alert({
      title: translateText(save ? "SAVE_CHANGES_QUESTION" : "DISCARD_QUESTION"),
      message: "",
      buttons: save
        ? [
            { text: translateText("DISCARD"), style: "destructive", onPress: goOn },
            { text: translateText("SAVE"), onPress: () => save(goOn) },
          ]
        : [
            { text: translateText("NO") },
            { text: translateText("YES"), style: "destructive", onPress: goOn },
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
  const { routeId } = use(PlaceContext);
  useEffect(() => {
    if (wouldLose && routeId !== undefined) return noteUnsaved(routeId);
  }, [wouldLose, routeId]);

  function leaveFor(go: () => void): void {
    const goOn = () => {
      leave?.();
      go();
    };
    if (wouldLose) ask(goOn);
    else goOn();
  }
  return { leave: wouldLose ? () => ask() : leave, leaveFor };
}

/**
 * For a page whose entries count only once they are saved or sent: it asks before they are lost. The result is for the
 * header's back control. Only a "Cancel" beside a "Save" means it, and leaves at once: what was there before stays.
 */
export const useUnsaved = (editing: Editing): (() => void) | undefined => useWaysOut(editing).leave;

/**
 * The same for a modal in which somebody writes, chooses or records what is stored nowhere else. Once it is changed,
 * neither a lock nor a tapped message closes it either.
 */
export function useFilled(name: ModalName, editing: Editing): (() => void) | undefined {
  useSpared(name, editing.isChanged);
  return useUnsaved(editing);
}
