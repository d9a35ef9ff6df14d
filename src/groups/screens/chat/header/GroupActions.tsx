/*
 * Draws the header's buttons for a group: one for those who ask to join, shown while there are
 * some, and a menu for notes, looks and details.
 */
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { translateText } from "@/core/texts";
import { countAsking } from "@/groups/standing";
import { ChatMenu } from "@/ui/chat/header/ChatMenu";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import type { MenuItem } from "@/ui/kit/layers/Menu";
import { Badge } from "@/ui/kit/marks/Badge";
import { openGroupDetails, openGroupLooks, openGroupScreen } from "../../openers";
import { useGroup, useGroupSession } from "../context";

/**
 * 9 is still written out, and 10 becomes "9+"; the label names the full count.
 */
const LARGEST_BADGE = 9;

function JoinRequests() {
  const session = useGroupSession();
  const count = useGroup(({ chat, me }) => countAsking(chat, me));
  if (count === 0) return null;
  return (
    <IconButton
      name="PendingMembers"
      variant="accent"
      label={translateText("GROUP_JOIN_REQUESTS", count)}
      data-testid="groupHeader_requests"
      onClick={() => openGroupScreen("GroupPendingRequests", session.get().chatId)}
    >
      <Badge count={count > LARGEST_BADGE ? `${LARGEST_BADGE}+` : count} />
    </IconButton>
  );
}

export function GroupActions() {
  const session = useGroupSession();
  // Built in any case, but left out of the menu unless `groupNotes` is granted at the drawing.
  const notes: MenuItem = {
    label: translateText("GROUP_NOTES"),
    icon: "Notes",
    onPress: () => session.set({ isShowingNotes: true }),
  };
  const looks: MenuItem = {
    label: translateText("CHAT_THEME"),
    icon: "ChatTheme",
    // `useGroupSession` alone doesn't redraw on a change of state, so the chat is fetched at the
    // press; one taken while drawing could be out of date.
    onPress: () => openGroupLooks(session.get().chat),
  };
  const details: MenuItem = {
    label: translateText("GROUP_DETAILS"),
    icon: "Participants",
    onPress: () => openGroupDetails(session.get().chatId, session.openSearch),
  };
  return (
    <>
      <JoinRequests />
      <ChatMenu more={[...(checkFeatureAccess("groupNotes") ? [notes] : []), looks, details]} />
    </>
  );
}
