import { useRef, useState } from "react";
import { isShut } from "@/core/appLock";
import { EListners } from "@/core/channels";
import type { ActionSheetRequest } from "@/core/channels/app";
import { translateText } from "@/core/texts";
import { isKeyOf } from "@/core/theme/isKeyOf";
import { AppButton } from "../buttons/AppButton";
import { DRAWINGS } from "../icons/registry";
import { Sheet } from "../layers/Sheet";
import { GroupOptionItem, OptionGroup } from "../rows/GroupOptionItem";
import { useLocalEvent } from "../useLocalEvent";
import styles from "./hosts.module.css";

const CANCELLED = -1;

/**
 * Draws what `actionSheetshow` asks for. A request that comes while one is open replaces it, and
 * the code that made the earlier request hears that its sheet was closed.
 */
export function ActionSheetHost() {
  const [request, setRequest] = useState<ActionSheetRequest>();
  const unanswered = useRef<ActionSheetRequest>(undefined);

  function close(chosen?: number): void {
    const asked = unanswered.current;
    if (!asked) return;
    // Closed first, so that a callback can open the next sheet.
    unanswered.current = undefined;
    setRequest({ ...asked, isOpen: false });
    if (chosen !== undefined) asked.buttonIndex(chosen);
    asked.onActionSheetClose?.();
  }

  useLocalEvent(EListners.actionSheetShowHide, (next) => {
    close();
    // Whoever asked for the sheet has left by now, and its title may name somebody.
    if (next.isOpen && isShut()) return next.onActionSheetClose?.();
    unanswered.current = next.isOpen ? next : undefined;
    setRequest(next);
  });
  useLocalEvent(EListners.closeAllModals, () => close());
  useLocalEvent(EListners.reverseOrDecoyEnabled, () => close());
  useLocalEvent(EListners.appStateListner, (state) => state === "background" && close());
  if (!request) return null;

  const { options, cancelButtonIndex, titleText, icons, textColors } = request;
  const cancel = options[cancelButtonIndex];
  const rows = options.map((option, index) => {
    if (option === cancel) return null;
    const icon = icons?.[index];
    return (
      <GroupOptionItem
        key={option.text}
        buttonText={option.text}
        iconName={isKeyOf(DRAWINGS, icon) ? icon : undefined}
        destructive={index === request.destructiveButtonIndex}
        style={{ color: textColors?.[index]?.color }}
        onClick={() => close(index)}
      />
    );
  });

  return (
    <Sheet
      open={request.isOpen}
      rank="front"
      label={titleText || translateText("MORE_ACTIONS")}
      data-testid="actionSheet"
      hideCloseButton={cancel !== undefined}
      doneText={translateText("CANCEL")}
      onClose={() => close()}
      // The next one may have been asked for just as this one left.
      onClosed={() => setRequest((latest) => (latest?.isOpen ? latest : undefined))}
    >
      {titleText && <p className={styles.sheetTitle}>{titleText}</p>}
      <OptionGroup>{rows}</OptionGroup>
      {cancel && (
        <AppButton variant="soft" className={styles.cancel} onClick={() => close(CANCELLED)}>
          {cancel.text}
        </AppButton>
      )}
    </Sheet>
  );
}
