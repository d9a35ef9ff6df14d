import { actionSheetshow } from "@/core/commands";

export { openGallery } from "@/ui/kit/gallery/openGallery";

const ask = (onActionSheetClose?: () => void) =>
  actionSheetshow({
    isOpen: true,
    options: [{ text: "Cancel" }],
    cancelButtonIndex: 0,
    destructiveButtonIndex: -1,
    buttonIndex() {},
    onActionSheetClose,
  });

/** Resolves once the first caller hears that another sheet has replaced his. */
export function replaceActionSheet(): Promise<void> {
  return new Promise((resolve) => {
    ask(resolve);
    ask();
  });
}

export function askAtNextTouch(): void {
  addEventListener("pointerdown", () => ask(), { once: true });
}
