import styles from "./Screen.module.css";

/**
 * The `ref` of the row that a long list should open at. `scrollIntoView` would move the screen as
 * well, which is still sliding in.
 */
export function showInList(row: HTMLElement | null): void {
  const list = row?.closest(`.${styles.scroll}`);
  if (!row || !list) return;
  const middleOf = (element: Element) => {
    const { top, height } = element.getBoundingClientRect();
    return top + height / 2;
  };
  list.scrollTop += middleOf(row) - middleOf(list);
}
