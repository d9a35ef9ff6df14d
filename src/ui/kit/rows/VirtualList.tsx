import {
  Fragment,
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { type CustomItemComponentProps, Virtualizer, type VirtualizerHandle } from "virtua";
import { classNames } from "../classNames";
import { ScrollArea } from "../frame/Screen";
import { closeOpenSwipeRow } from "../gestures/openSwipeRow";
import { appear, slideFrom } from "../motion";
import { watchSize } from "../watchSize";
import { useMeantRow } from "./meantRow";
import { useQuickTap } from "./quickTap";
import { type Key, placeBefore, soleMove } from "./soleMove";
import styles from "./VirtualList.module.css";

export type VirtualListHandle = VirtualizerHandle;

interface VirtualListProps<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string | number;
  renderItem: (item: Item, index: number) => ReactNode;
  /** The usual height of a row, where that is no `ListRow`. Rows are measured, so they may differ. */
  itemSize?: number;
  /** Rows that change together with this number did so while nobody saw them: they stand in their places at once. */
  unseenChange?: number | undefined;
  /** Scrolls away above the first row. */
  header?: ReactNode;
  /** In place of the rows when there are none. */
  empty?: ReactNode;
  className?: string;
  "data-testid"?: string;
  ref?: Ref<VirtualListHandle>;
}

/** A row is measured before any frame shows it. To hide it until then would have all that is in it styled twice. */
function Row({ index, style, ...row }: CustomItemComponentProps) {
  return <div data-index={index} {...row} style={{ ...style, visibility: undefined }} />;
}

/** What a tab has above and below its rows. */
const FRAME_HEIGHT = 210;

/** On a cheap phone a flick is that far ahead of the page. With fewer rows it shows an empty list for half of its way. */
const SPARE_SCREENS = 2;

/** The rows that are drawn before the list knows how much of it is seen, as behind a lock. */
const countInSight = (itemSize: number): number =>
  Math.ceil(Math.max(innerHeight - FRAME_HEIGHT, 0) / itemSize);

/** Where one row comes, goes or takes another place, the others make room for it. */
function useRowsThatMove(
  keys: readonly Key[],
  header: RefObject<HTMLElement | null>,
  unseenChange: number | undefined,
): void {
  const earlier = useRef({ keys, unseenChange });
  useLayoutEffect(() => {
    const isSeen = earlier.current.unseenChange === unseenChange;
    const move = isSeen && soleMove(earlier.current.keys, keys);
    earlier.current = { keys, unseenChange };
    const list = header.current?.parentElement;
    if (!move || !list) return;
    const rows = [...list.querySelectorAll<HTMLElement>("[data-index]")];
    const moved = rows.find((row) => Number(row.dataset.index) === move.to);
    const height = (moved ?? rows[0])?.offsetHeight ?? 0;
    if (moved) appear(moved);
    for (const row of rows) {
      const index = Number(row.dataset.index);
      if (row !== moved) slideFrom(row, height * (placeBefore(index, move) - index));
    }
  });
}

/** A long list that mounts only the rows in and near sight. It takes the rest of its screen. */
export function VirtualList<Item>(props: VirtualListProps<Item>) {
  const { items, keyOf, renderItem, itemSize = 80 } = props;
  const header = useRef<HTMLDivElement>(null);
  const [headerHeight, setHeaderHeight] = useState(0);
  const [inSight] = useState(() => countInSight(itemSize));
  const [first, setFirst] = useState<number[] | undefined>(() => [...Array(inSight).keys()]);
  const isLong = !props.itemSize && items.length > inSight;

  useEffect(() => {
    const element = header.current;
    if (!element) return;
    return watchSize([element], () => setHeaderHeight(element.offsetHeight));
  }, []);

  useRowsThatMove(items.map(keyOf), header, props.unseenChange);

  return (
    <ScrollArea
      {...useMeantRow()}
      {...useQuickTap()}
      className={classNames(isLong && styles.long, props.className)}
      data-testid={props["data-testid"]}
      style={{ display: "flex", flexDirection: "column", overflowAnchor: "none" }}
      onScroll={closeOpenSwipeRow}
    >
      <div ref={header}>{props.header}</div>
      {items.length === 0 && props.empty}
      <Virtualizer
        ref={props.ref}
        data={items}
        item={Row}
        itemSize={itemSize}
        startMargin={headerHeight}
        keepMounted={first}
        // More than a screenful is for whoever scrolls.
        bufferSize={first ? 0 : SPARE_SCREENS * innerHeight}
        onScroll={() => setFirst(undefined)}
      >
        {(item, index) => <Fragment key={keyOf(item)}>{renderItem(item, index)}</Fragment>}
      </Virtualizer>
    </ScrollArea>
  );
}
