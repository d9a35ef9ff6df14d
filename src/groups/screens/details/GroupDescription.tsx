import { useLayoutEffect, useRef, useState } from "react";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { classNames } from "@/ui/kit/classNames";
import { watchSize } from "@/ui/kit/watchSize";
import type { ChatDetails } from "@/wire/records/conversation";
import styles from "./details.module.css";

/** Two lines of the text, and the rest on demand. */
function Description({ text }: { text: string }) {
  const [isOpen, setOpen] = useState(false);
  const [isLong, setLong] = useState(false);
  const shown = useRef<HTMLParagraphElement>(null);
  useLayoutEffect(() => {
    const lines = shown.current;
    // An open description shows all its lines, so its height doesn't tell whether it is long.
    if (!lines || isOpen) return;
    return watchSize([lines], () => setLong(lines.scrollHeight > lines.clientHeight));
  }, [isOpen]);
  return (
    <div className={styles.description}>
      <p ref={shown} className={classNames("selectable", !isOpen && styles.short)} dir="auto">
        {text}
      </p>
      {isLong && (
        <TextButton aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {translateText(isOpen ? "SHOW_LESS" : "GROUP_READ_MORE")}
        </TextButton>
      )}
    </div>
  );
}

function describe({ chatId }: ChatDetails): void {
  emitModalData("GroupDescriptionModal", true, {
    closeCallBack: () => emitModalData("GroupDescriptionModal", false),
    onDescriptionUpdate: (description) => groupActions.setProfile(chatId, { description }),
  });
}

/** Where there is none, an admin can write one. */
export function GroupDescription({ group, isAdmin }: { group: ChatDetails; isAdmin: boolean }) {
  const { groupDescription } = group;
  if (groupDescription) return <Description key={groupDescription} text={groupDescription} />;
  if (!isAdmin) return null;
  return (
    <TextButton onClick={() => describe(group)}>
      {translateText("ADD_GROUP_DESCRIPTION")}
    </TextButton>
  );
}
