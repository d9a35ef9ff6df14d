import { useOwnRecord } from "@/core/corvel";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { textWithOwnCode } from "@/services/links/sharing";
import { initialOf, smallPictureOf } from "@/ui/kit/avatar/avatarRules";
import { useImageSource } from "@/ui/kit/avatar/useImageSource";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { formatNumber } from "@/wire/numbers";
import { CodePage } from "./card/CodePage";
import { PassOnButtons, QrCard, useCardPicture } from "./card/QrCard";
import { useOwnLink } from "./useOwnLink";

declare module "@/core/modals" {
  interface ModalProps {
    numberCardModal: { callBack?(): void };
  }
}

/** One's own card with one's picture on it. */
export function NumberCardModal() {
  const user = useOwnRecord();
  const { link, failure } = useOwnLink();
  const name = user.userName ?? "";
  const quon = formatNumber(user.userNumber ?? "");
  const { source, isLoading } = useImageSource(smallPictureOf(user));
  const picture = useCardPicture({
    link: isLoading ? "" : link,
    portrait: { source, initial: initialOf({ userAlias: name }) },
    name,
    quon,
  });
  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("QUON_CARD")}
        showTradeMark
        onBack={() => emitModalData("numberCardModal", false)}
      />
      <CodePage>
        <QrCard
          picture={picture}
          label={translateText("QR_CODE_OF", name, quon)}
          failure={failure}
        />
        <PassOnButtons
          picture={picture}
          fileName={`Yarvo_card_${user.userNumber}`}
          text={textWithOwnCode(link)}
        />
      </CodePage>
    </Screen>
  );
}
