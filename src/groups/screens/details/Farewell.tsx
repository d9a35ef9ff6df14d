/*
 * Offers to erase messages, to leave, delete or report a group, depending on how one stands in it.
 * The questions are put by imported functions whose promise tells whether the thing was done. A
 * yes leads away from the page, to the chat after erasing and to the top after leaving or
 * deleting; otherwise the page stays.
 */
import { reportGroup } from "@/contacts/report/reportActions";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { groupStanding } from "@/groups/standing";
import { askToEraseInGroup } from "@/ui/home/actions/eraseInGroup";
import { attempt } from "@/ui/kit/attempt";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import type { ChatDetails } from "@/wire/records/conversation";
import { askToDelete, askToLeave } from "./leaving";

interface FarewellProps {
  group: ChatDetails;
  /**
   * Undefined if there is no chat to lead to; erasing then leaves the page as it is.
   */
  showChat: (() => void) | undefined;
  /** Leads to the members, of whom the only admin has to name another before he goes. */
  showMembers(): void;
}

/** What ends something: the messages, one's membership, the group itself. */
export function Farewell({ group, showChat, showMembers }: FarewellProps) {
  // Decides only about leaving and reporting; erasing and deleting are offered whatever it is.
  const standing = groupStanding(group);

  async function erase(): Promise<void> {
    await attempt("Erasing in a group", async () => {
      if (await askToEraseInGroup(group, { leadsToChat: true })) showChat?.();
    });
  }
  // Shared by leaving and deleting. The question runs inside attempt under its own name, and if it
  // throws, the step to the top is skipped.
  async function go(what: string, ask: () => Promise<boolean>): Promise<void> {
    await attempt(what, async () => {
      if (await ask()) navigationEmit({ type: "poptotop" });
    });
  }
  // A member sees all four entries, an admin all but the report, and anybody else all but leaving.
  return (
    <Block>
      <SettingListItem
        iconName="Erase"
        destructive
        text={translateText("ERASE_MESSAGES")}
        DontShowArrow
        onClick={erase}
      />
      {(standing === "member" || standing === "admin") && (
        <SettingListItem
          iconName="SignoutRed"
          destructive
          text={translateText("LEAVE_GROUP")}
          DontShowArrow
          onClick={() => go("Leaving a group", () => askToLeave(group, showMembers))}
        />
      )}
      <SettingListItem
        iconName="DeleteRed"
        destructive
        text={translateText("DELETE_GROUP")}
        DontShowArrow
        onClick={() => go("Deleting a group", () => askToDelete(group))}
      />
      {standing !== "admin" && (
        <SettingListItem
          iconName="Report"
          destructive
          text={translateText("REPORT")}
          onClick={() => reportGroup(group)}
        />
      )}
    </Block>
  );
}
