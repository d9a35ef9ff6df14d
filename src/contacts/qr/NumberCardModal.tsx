/*
 * Shows the user's own card with a portrait, which is the picture or else an initial, and closes
 * itself through the modal's own name. The link comes from `useOwnLink` and the picture from
 * `useImageSource`, and both meet in `OwnCard`.
 */
import { useOwnRecord } from "@/core/corvel";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { faceOf, initialOf } from "@/ui/kit/avatar/avatarRules";
import { useImageSource } from "@/ui/kit/avatar/useImageSource";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { CodePage } from "./card/CodePage";
import { OwnCard } from "./card/OwnCard";
import { useOwnLink } from "./useOwnLink";

declare module "@/core/modals" {
  interface ModalProps {
    numberCardModal: { callBack?(): void };
  }
}

/** One's own card with one's picture on it. */
export function NumberCardModal() {
  const user = useOwnRecord();
  const ownLink = useOwnLink();
  const { source, isLoading } = useImageSource(faceOf(user, "").picture);
  // `initialOf` reads the name from `userAlias`, so the user's own name is passed under that key.
  const portrait = { source, initial: initialOf({ userAlias: user.userName ?? "" }) };
  // Until the picture has loaded, `top` is undefined and `OwnCard` holds the link back, so the
  // card isn't made with the initial first and the picture later.
  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("QUON_CARD")}
        showTradeMark
        onBack={() => emitModalData("numberCardModal", false)}
      />
      <CodePage>
        <OwnCard {...ownLink} top={isLoading ? undefined : { portrait }} fileName="Yarvo_card" />
      </CodePage>
    </Screen>
  );
}
