/*
 * Fills a virtual list with 5000 made-up chats, to try long scrolling, searching, swiping and the
 * variants of a row. The chats are built once, when the module loads, and a search only filters
 * them. A chat's index decides its name, picture, badge and buttons, and it stays with the chat
 * through the filter. Every action just shows a toast with the action and the name.
 */
import { showMessage } from "@/core/alerts";
import { nameHolds } from "@/core/helpers/search";
import { avatarPictures } from "@/core/theme/avatarPictures";
import { friendColor } from "@/core/theme/friendColors";
import { FirstCharComponent } from "../avatar/Avatar";
import { IconButton } from "../buttons/IconButton";
import { EmptyState } from "../frame/EmptyState";
import { Icon } from "../icons/Icon";
import { Badge } from "../marks/Badge";
import { ListRow } from "../rows/ListRow";
import { SwipeRow } from "../rows/SwipeRow";
import { VirtualList } from "../rows/VirtualList";

const SAMPLES = [
  ["Inês Duarte", "Top floor, north light, and the keys are ours from Friday"],
  ["Theo Brandt", "See you at eight"],
  ["Amara Okafor", "That’s the one. Book it before it goes!"],
  ["Jonas Weller", "Oat milk, stamps, call the framer"],
  ["Noor Haddad", "Photo"],
  ["Maximiliane Featherstonehaugh-Cholmondeley", "Long names end in an ellipsis"],
] as const;

/**
 * The samples repeat in turn. The first six keep their plain names and later ones add their index,
 * so row 6 is "Inês Duarte 6" and no two names are the same.
 */
const CHATS = Array.from({ length: 5000 }, (_, index) => {
  // The remainder is always a valid place in SAMPLES. The fallbacks are there for the type
  // checker.
  const [sample = "", text = ""] = SAMPLES[index % SAMPLES.length] ?? [];
  const name = index < SAMPLES.length ? sample : `${sample} ${index}`;
  // Rows 3, 7, 11 and so on have no picture, so that the avatar without an image is seen too.
  const picture = index % 4 === 3 ? undefined : avatarPictures[index % avatarPictures.length];
  const user = {
    userAlias: name,
    imHisFriend: true,
    color: friendColor[index % friendColor.length],
    // An absolute address, so that the picture takes the way through the cache.
    imageUrl: picture && new URL(picture.avatarPath, location.href).href,
  };
  return { index, name, text, user };
});

function SampleRow({ index, name, text, user }: (typeof CHATS)[number]) {
  // Returns a handler and shows nothing yet. On row 1, say("Pin") gives one that shows "Pin: Theo
  // Brandt".
  const say = (what: string) => () => showMessage(`${what}: ${name}`, "neutral");
  // True for rows 4, 10, 16 and so on, each a Noor Haddad. These show a number in place of the
  // sample's text, call buttons and no time.
  const isContact = index % SAMPLES.length === 4;
  // Only rows 0 and 1. Row 0 is pinned with a count of 2, row 1 is muted with 12, so that one and
  // two digits are both seen.
  const isUnread = index < 2;
  return (
    <SwipeRow
      label={name}
      isTimed={!isContact}
      leadingActions={[{ label: "Pin", icon: "Pin", color: "var(--action)", onPress: say("Pin") }]}
      actions={[
        {
          label: "Terminate",
          icon: "Terminate",
          color: "var(--swipe-terminate)",
          destructive: true,
          onPress: say("Terminate"),
        },
        {
          label: "Block",
          icon: "Block-01",
          color: "var(--swipe-block)",
          destructive: true,
          onPress: say("Block"),
        },
        { label: "Delete", icon: "Delete", destructive: true, onPress: say("Delete") },
      ]}
    >
      <ListRow
        data-testid={`row${index}`}
        leading={<FirstCharComponent user={user} />}
        title={name}
        time={!isContact && (isUnread ? "18:42" : "Yesterday")}
        subtitle={isContact ? <span className="quon">147 583 926</span> : text}
        unread={isUnread}
        marks={
          isUnread && (
            <>
              <Icon name={index ? "muted" : "pinned"} />
              <Badge variant="unread" count={index ? 12 : 2} />
            </>
          )
        }
        actions={
          isContact && (
            <>
              <IconButton name="Message" label="Message" />
              <IconButton name="VideoCall" label="Video call" />
              <IconButton name="Call" label="Call" />
            </>
          )
        }
        onClick={say("Open")}
        onLongPress={index === 2 ? say("Held") : undefined}
      />
    </SwipeRow>
  );
}

/**
 * The key is the chat's index in the whole list and not its place among the results. If a search
 * leaves only row 1, that row keeps its key, its badge and its test id.
 */
export function RowsPage({ search }: { search: string }) {
  return (
    <VirtualList
      items={CHATS.filter(({ name }) => nameHolds(name, search))}
      keyOf={({ index }) => index}
      renderItem={(chat) => <SampleRow {...chat} />}
      empty={<EmptyState icon="search" text="Nobody by that name" />}
    />
  );
}
