/*
 * Shows a group's invite link as a QR card with buttons to pass it on. Name and link come from the
 * stored row and are handed on to the picture. If the row has no link, one is requested, and its
 * arrival in the row completes the card.
 */
import { useEffect } from "react";
import { CodePage } from "@/contacts/qr/card/CodePage";
import { PassOnButtons, QrCard, useCardPicture } from "@/contacts/qr/card/QrCard";
import { currentUserNumber } from "@/core/account";
import { translateText } from "@/core/texts";
import { inviteLinkOf } from "@/services/links/sharing";
import { attempt } from "@/ui/kit/attempt";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useGroupRow } from "../useGroupRow";

/** The group's invitation as a code. It follows a new link and a new name. */
export function GroupQrCode({ params: { groupId } }: ScreenProps<"GroupQrCode">) {
  const group = useGroupRow(groupId);
  const name = group?.groupName ?? "";
  const link = group?.inviteLink ?? "";
  const picture = useCardPicture({ link, name });
  const leave = useLeave();
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for a group that has no link yet
  useEffect(() => {
    // The result is dropped, as the link is read from the row. Both dependencies are booleans: a
    // null row gives true and true, a row without a link false and true, which makes the request.
    // A change of the name alone doesn't repeat it.
    if (group && !link) void attempt("Getting a group's link", () => inviteLinkOf(group));
  }, [group === null, !link]);

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("GROUP_QR_CODE")} onBack={leave} />
      <CodePage>
        <QrCard picture={picture} label={translateText("QR_CODE_OF_GROUP", name)} />
        <PassOnButtons
          picture={picture}
          fileName={`Yarvo_group_${name}_${currentUserNumber()}`}
          text={`${link}\n`}
        />
        <p>{translateText("GROUP_QR_CODE_DESC")}</p>
      </CodePage>
    </Screen>
  );
}
