import {
  Fragment,
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react";
import { Virtualizer, type VirtualizerHandle } from "virtua";
import { ScrollArea } from "../frame/Screen";
import { closeOpenSwipeRow } from "./openSwipeRow";

export type VirtualListHandle = VirtualizerHandle;

/** Far enough ahead that the next page is there before the finger. */
const END_MARGIN = 600;

interface VirtualListProps<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string | number;
  renderItem: (item: Item, index: number) => ReactNode;
  /** The usual height of a row. Rows are measured, so they may differ. */
  itemSize?: number;
  /** Scrolls away above the first row. */
  header?: ReactNode;
  /** In place of the rows when there are none. */
  empty?: ReactNode;
  /** The end has come near; called once more for each new length of the list. */
  onEndReached?: () => void;
  className?: string;
  "data-testid"?: string;
  ref?: Ref<VirtualListHandle>;
}

/** A long list that mounts only the rows in and near sight. It takes the rest of its screen. */
export function VirtualList<Item>(props: VirtualListProps<Item>) {
  const { items, keyOf, renderItem, itemSize = 80 } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const header = useRef<HTMLDivElement>(null);
  const [headerHeight, setHeaderHeight] = useState(0);
  const reportedLength = useRef(0);

  function reportEnd(): void {
    const box = scroller.current;
    if (!box || !props.onEndReached || reportedLength.current === items.length) return;
    if (box.scrollHeight - box.scrollTop - box.clientHeight > END_MARGIN) return;
    reportedLength.current = items.length;
    props.onEndReached();
  }

  // A page that doesn't fill the screen is never scrolled.
  const reportAfterChange = useEffectEvent(reportEnd);
  useEffect(() => {
    if (items.length > 0) reportAfterChange();
  }, [items.length]);

  useEffect(() => {
    const element = header.current;
    if (!element) return;
    const observer = new ResizeObserver(() => setHeaderHeight(element.offsetHeight));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  return (
    <ScrollArea
      ref={scroller}
      className={props.className}
      data-testid={props["data-testid"]}
      style={{ display: "flex", flexDirection: "column", overflowAnchor: "none" }}
      onScroll={() => {
        closeOpenSwipeRow();
        reportEnd();
      }}
    >
      <div ref={header}>{props.header}</div>
      {items.length === 0 && props.empty}
      <Virtualizer ref={props.ref} data={items} itemSize={itemSize} startMargin={headerHeight}>
        {(item, index) => <Fragment key={keyOf(item)}>{renderItem(item, index)}</Fragment>}
      </Virtualizer>
    </ScrollArea>
  );
}
