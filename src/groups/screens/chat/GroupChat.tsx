/*
 * Puts a group's chat on the screen: it makes the session, hands it to the shared chat screen and
 * also offers it through `GroupContext`, where the group's own parts find it.
 */
import { useState } from "react";
import type { KindParts } from "@/ui/chat/screen/ChatLayout";
import { ChatScreen } from "@/ui/chat/screen/ChatScreen";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { GroupContext } from "./context";
import { AdminInvitation, AloneNote, GroupClosedFooter } from "./footer/answers";
import { GroupActions } from "./header/GroupActions";
import { GroupServerSlot } from "./header/GroupServerSlot";
import { GroupTitle } from "./header/GroupTitle";
import { EmptyGroupMessage } from "./intro/EmptyGroupMessage";
import { createGroupSession } from "./kind";
import { GroupNotesModal } from "./notes/GroupNotesModal";

/**
 * Made once for all group chats, so nothing of a single group may go in here; the parts ask the
 * context.
 */
const PARTS: KindParts = {
  title: <GroupTitle />,
  actions: <GroupActions />,
  aboveMessages: <GroupServerSlot />,
  whileEmpty: <EmptyGroupMessage />,
  footerNotes: (
    <>
      <AloneNote />
      <AdminInvitation />
    </>
  ),
  closedFooter: <GroupClosedFooter />,
  covers: <GroupNotesModal />,
};

export function GroupChat({ params }: ScreenProps<"groupChat">) {
  // Made at the first drawing only: later `params` don't reach the session.
  const [session] = useState(() => createGroupSession(params));
  return (
    <GroupContext value={session}>
      <ChatScreen session={session} parts={PARTS} />
    </GroupContext>
  );
}
