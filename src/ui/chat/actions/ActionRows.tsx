/*
 * Draws the grouped actions of a message as one column of menu buttons and reports the chosen one
 * through a callback. The groups are flattened into siblings, so their boundaries survive only as
 * a class on a row. It holds no state and leaves closing to its caller.
 */
import { useLayoutEffect, useRef } from "react";
import { translateText } from "@/core/texts";
import type { ContextAction, MenuItem } from "@/services/menus/contextMenu";
import { classNames } from "@/ui/kit/classNames";
import { moveFocusByArrows } from "@/ui/kit/gestures/arrowKeys";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import styles from "./overlay.module.css";

/**
 * The Record type makes a newly added action without an icon fail to compile.
 */
const ICONS: Record<ContextAction, IconName> = {
  copy: "Copy-01",
  reply: "reply",
  forward: "forward",
  edit: "edit",
  translate: "ChangeLanguage",
  info: "info",
  erase: "Delete-01",
  select: "select",
  report: "Report",
};

interface RowsProps {
  groups: MenuItem[][];
  onChoose(action: ContextAction): void;
}

export function ActionRows({ groups, onChoose }: RowsProps) {
  const menu = useRef<HTMLDivElement>(null);
  // Focus goes to the first row once, on mount and before painting, without scrolling. With no
  // rows, nothing is focused.
  useLayoutEffect(() => menu.current?.querySelector("button")?.focus({ preventScroll: true }), []);

  return (
    <div
      ref={menu}
      role="menu"
      aria-label={translateText("MESSAGE_ACTIONS")}
      className={classNames(styles.card, styles.rows)}
      onKeyDown={(event) => moveFocusByArrows(event, "y")}
    >
      {groups.flatMap((group, groupIndex) =>
        group.map(({ actionKey, actionTitle, menuAttributes }, index) => (
          <button
            key={actionKey}
            type="button"
            role="menuitem"
            className={classNames(
              menuAttributes && styles.danger,
              groupIndex > 0 && index === 0 && styles.apart,
            )}
            onClick={() => onChoose(actionKey)}
          >
            <Icon name={ICONS[actionKey]} size={20} />
            {actionTitle}
          </button>
        )),
      )}
    </div>
  );
}
