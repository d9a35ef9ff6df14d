/*
 * Shows a group's invite link and lets it be copied, shared or, by an admin, reset. The link is
 * read from the stored group row and not from the result of a request, so a new one appears when
 * the row changes. `ask` runs both requests, for the first link and for a reset, and its flag
 * holds back sharing meanwhile.
 */
import { useEffect, useState } from "react";
import { showMessage } from "@/core/alerts";
import { emitModalData } from "@/core/modals";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { groupActions } from "@/groups/actions";
import { groupStanding } from "@/groups/standing";
import { attempt } from "@/ui/kit/attempt";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useGroupRow } from "../useGroupRow";
import styles from "./link.module.css";

export async function copyLink(link: string): Promise<void> {
  // The message follows the awaited write, so a failed copy rejects to the caller and announces
  // nothing.
  await device.links.setClipboard(link);
  showMessage(translateText("LINK_COPIED"), "neutral");
}

export function GroupLink({ params: { groupId } }: ScreenProps<"groupLink">) {
  const group = useGroupRow(groupId);
  // Empty while the row is missing or has no link yet, which disables copying and sharing.
  const link = group?.inviteLink ?? "";
  const [isAsking, setAsking] = useState(false);
  // He may lose an admin's rights while he looks at this.
  const isAdmin = group !== null && groupStanding(group) === "admin";
  const lacksLink = isAdmin && !link;

  // The action is passed without its object, so `getLink` and `resetLink` must work without
  // `this`.
  async function ask(action: typeof groupActions.getLink): Promise<void> {
    setAsking(true);
    await attempt("Getting a group's link", () => action(groupId));
    setAsking(false);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for a group that has none yet
  useEffect(() => {
    // Runs when `lacksLink` turns true, for example as the row arrives after a null. A failed
    // request leaves it true, so the effect doesn't repeat it by itself, but the reset button
    // stays open to an admin.
    if (lacksLink) void ask(groupActions.getLink);
  }, [lacksLink]);

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("INVITE_TO_GROUP_VIA_LINK")}
        onBack={() => navigationEmit({ type: "goback" })}
      />
      <ScrollArea className={styles.page}>
        <Engraving icon="Link" />
        <div className={styles.box}>
          <span className="grow selectable" data-testid="groupLink">
            {link.replace(/^https?:\/\//, "")}
          </span>
          <IconButton
            name="Copy-01"
            label={translateText("COPY")}
            disabled={!link}
            onClick={() => attempt("Copying a link", () => copyLink(link))}
          />
        </div>
        <p>{translateText("GROUP_INVITE_LINK_DESC")}</p>
        <AppButton
          disabled={!link || isAsking}
          onClick={() => emitModalData("groupLinkShareModal", true, { groupId })}
        >
          {translateText("SHARE")}
        </AppButton>
        <AppButton
          variant="soft"
          showLoader={isAsking}
          disabled={!isAdmin}
          onClick={() => ask(groupActions.resetLink)}
        >
          {translateText("RESET")}
        </AppButton>
      </ScrollArea>
    </Screen>
  );
}
