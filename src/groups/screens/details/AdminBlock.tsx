/*
 * Lists the invite link, the requests to join and the switch for who may post. It keeps no state:
 * everything shown comes from the group it is given, and it doesn't check that the reader is an
 * admin, so whoever renders it has to. Taps open other screens or change the group through
 * groupActions.
 */
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { attempt } from "@/ui/kit/attempt";
import { Block, SettingListItem, SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import { WHOCANPOSTINGROUP } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";
import { openGroupScreen } from "../openers";

/** What only admins see of their group's page. */
export function AdminBlock({ group }: { group: ChatDetails }) {
  // Rejected requests keep the entry in the list but give no red dot: none pending and two
  // rejected shows it plain.
  const { chatId, pendingRequests, rejectedRequests, whoCanPost } = group;
  // The switch follows the group and not the tap, so any value but ADMIN_ONLY shows it as off.
  const isRestricted = whoCanPost === WHOCANPOSTINGROUP.ADMIN_ONLY;
  return (
    <Block>
      <SettingListItem
        iconName="Link"
        text={translateText("INVITE_TO_GROUP_VIA_LINK")}
        onClick={() => openGroupScreen("groupLink", chatId)}
      />
      {pendingRequests.length + rejectedRequests.length > 0 && (
        <SettingListItem
          iconName="PendingMembers"
          text={translateText("PENDING_REQUESTS")}
          forceShowRedDot={pendingRequests.length > 0}
          onClick={() => openGroupScreen("GroupPendingRequests", chatId)}
        />
      )}
      <SettingSwitch
        iconName="Message"
        text={translateText("ONLY_ADMINS_CAN_POST")}
        defaultValue={isRestricted}
        controlled
        callback={(isOn) =>
          attempt("Restricting a group", () =>
            groupActions.setWhoCanPost(
              chatId,
              isOn ? WHOCANPOSTINGROUP.ADMIN_ONLY : WHOCANPOSTINGROUP.EVERYONE,
            ),
          )
        }
      />
    </Block>
  );
}
