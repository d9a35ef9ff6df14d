import { Fragment, type ReactNode, type Ref, useEffect, useRef, useState } from "react";
import { Virtualizer, type VirtualizerHandle } from "virtua";
import { ScrollArea } from "../frame/Screen";
import { closeOpenSwipeRow } from "./openSwipeRow";

export type VirtualListHandle = VirtualizerHandle;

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
  className?: string;
  "data-testid"?: string;
  ref?: Ref<VirtualListHandle>;
}

/** A long list that mounts only the rows in and near sight. It takes the rest of its screen. */
export function VirtualList<Item>(props: VirtualListProps<Item>) {
  const { items, keyOf, renderItem, itemSize = 80 } = props;
  const header = useRef<HTMLDivElement>(null);
  const [headerHeight, setHeaderHeight] = useState(0);

  useEffect(() => {
    const element = header.current;
    if (!element) return;
    const observer = new ResizeObserver(() => setHeaderHeight(element.offsetHeight));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  return (
    <ScrollArea
      className={props.className}
      data-testid={props["data-testid"]}
      style={{ display: "flex", flexDirection: "column", overflowAnchor: "none" }}
      onScroll={closeOpenSwipeRow}
    >
      <div ref={header}>{props.header}</div>
      {items.length === 0 && props.empty}
      <Virtualizer ref={props.ref} data={items} itemSize={itemSize} startMargin={headerHeight}>
        {(item, index) => <Fragment key={keyOf(item)}>{renderItem(item, index)}</Fragment>}
      </Virtualizer>
    </ScrollArea>
  );
}
