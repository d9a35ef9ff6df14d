import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { useBackHandler } from "./place";

interface Editing {
  isChanged: boolean;
  save(): void;
  /** As the header's back control does; absent where there is nothing to go back to. */
  leave: (() => void) | undefined;
}

/**
 * For a page whose entries count only once they are saved. The result is for its header's arrow; a header
 * that says "Cancel" means it, and leaves at once.
 */
export function useUnsaved({ isChanged, save, leave }: Editing): (() => void) | undefined {
  function ask(): void {
    alertService.alert({
      title: translateText("SAVE_CHANGES_QUESTION"),
      message: "",
      // None of them is for "cancel": a lock that closes the question must not answer it.
      buttons: [
        { text: translateText("DISCARD"), style: "destructive", onPress: leave },
        { text: translateText("SAVE"), onPress: save },
      ],
      dismissible: true,
    });
  }
  useBackHandler(() => {
    if (isChanged) ask();
    return isChanged;
  });
  return isChanged && leave ? ask : leave;
}
