import { type ReactNode, useRef } from "react";
import { EListners } from "@/core/channels";
import { isMotionWelcome } from "@/ui/kit/motion";
import { VirtualList, type VirtualListHandle } from "@/ui/kit/rows/VirtualList";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";

type Entry = { userNumber: string } | { chatId: string };

interface TabListProps<Item> {
  /** Undefined while they are read: then not even `empty` shows. */
  items: readonly Item[] | undefined;
  renderItem: (item: Item) => ReactNode;
  empty: ReactNode;
}

/** People or chats. A press on the tab's own button takes the list back to its top. */
export function TabList<Item extends Entry>({ items, renderItem, empty }: TabListProps<Item>) {
  const list = useRef<VirtualListHandle>(null);
  useLocalEvent(EListners.tabPress, (tab) => {
    if (tab === "friendsNRequests") list.current?.scrollToIndex(0, { smooth: isMotionWelcome() });
  });
  return (
    <VirtualList
      ref={list}
      data-testid="callListComponent_FlatList_1"
      items={items ?? []}
      keyOf={(entry: Entry) => ("userNumber" in entry ? entry.userNumber : entry.chatId)}
      renderItem={renderItem}
      empty={items && empty}
    />
  );
}
