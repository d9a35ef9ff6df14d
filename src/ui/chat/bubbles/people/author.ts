import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { friendColorOf } from "@/core/theme/friendColors";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { useChat } from "../../session/context";
import { partnerOf } from "../../session/peer";
import { asMember, hasSavedName, nameOf } from "./names";
import { usePerson } from "./usePerson";

/** Who wrote a message, as this chat shows them. */
export interface Author {
  /** "You" for me. Empty for a member who hasn't been looked up yet. */
  name: string;
  /** They chose that name themselves. */
  isStranger: boolean;
  /** For their picture. */
  profile: FriendProfile | undefined;
  /** A member's colour, by their place in the group. Somebody who has left has none. */
  color: string | undefined;
}

export function useAuthor({ user, isMine }: Pick<MessageRecord, "user" | "isMine">): Author {
  const partner = useChat(partnerOf);
  const place = useChat(({ chat }) => chat.chatContainIDs.indexOf(user));
  const member = usePerson(isMine || partner ? "" : user);
  const named = partner ?? (member && asMember(member));
  return {
    name: isMine ? translateText("YOU") : named ? nameOf(named) : "",
    isStranger: !isMine && named !== undefined && !hasSavedName(named),
    profile: isMine ? undefined : (partner ?? member),
    // Worked out only where it is drawn: every bubble asks for its author.
    get color() {
      const { groupColors, theme } = globalState;
      return friendColorOf(groupColors[place % groupColors.length], theme);
    },
  };
}
