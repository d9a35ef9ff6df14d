import { actionSheetshow } from "@/core/commands";

export { openGallery } from "@/ui/kit/gallery/openGallery";

/** Resolves once the first caller hears that another sheet has replaced his. */
export function replaceActionSheet(): Promise<void> {
  const ask = (onActionSheetClose?: () => void) =>
    actionSheetshow({
      isOpen: true,
      options: [{ text: "Cancel" }],
      cancelButtonIndex: 0,
      destructiveButtonIndex: -1,
      buttonIndex() {},
      onActionSheetClose,
    });
  return new Promise((resolve) => {
    ask(resolve);
    ask();
  });
}
