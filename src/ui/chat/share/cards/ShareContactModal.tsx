/*
 * Shows a searchable list of targets in one of two modes, chosen by `shareThisContact`. Without
 * it, a tap answers the caller through `callback`. With it, a tap only marks a target, and the
 * button that then appears in the header builds the card and passes it to `shareContact`. That
 * call reports a refusal and leaves the picker open, or else closes it before the chat opens.
 */
import { useState } from "react";
import { inBackground } from "@/core/debugLog";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { ContactComponent } from "@/ui/home/rows/ContactComponent";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { contactCardOf, groupLinkCardOf } from "../../session/card";
import { offerForCard, offerOfContacts } from "../targets/offers";
import { Marked, ShareMediaComponent } from "../targets/ShareMediaComponent";
import { TargetBrowser } from "../targets/TargetBrowser";
import type { Target } from "../targets/target";
import { shareContact } from "./shareContact";

type Props = PropsOfModal<"ShareContactModal">;

/** One tap hands a contact back to the chat that asked. */
function PickContact({ contactInfo, callback }: Extract<Props, { shareThisContact: false }>) {
  // Going back calls `callback` without a contact, so the caller learns that none was picked. A
  // target that isn't a person renders nothing here.
  return (
    <>
      <SettingHeaderComponent title={translateText("SHARE_CONTACT")} onBack={() => callback()} />
      <TargetBrowser
        offerOf={(directory) => offerOfContacts(directory, contactInfo?.userNumber)}
        placeholder="YARVO_NUMBER_NAME"
        renderTarget={(target) =>
          target.kind === "person" && <ContactComponent item={target.friend} onPress={callback} />
        }
      />
    </>
  );
}

/** The card is given, and the chat to send it to is chosen here. */
function PickTarget(props: Extract<Props, { shareThisContact: true }>) {
  // Null hides the share button. Tapping the marked target again keeps it marked; another tap
  // elsewhere moves the mark.
  const [selected, setSelected] = useState<Target | null>(null);
  const close = () => props.callback();

  function share(target: Target): void {
    const card = props.shareLink
      ? groupLinkCardOf(props.contactInfo)
      : contactCardOf(props.contactInfo);
    // The choice is emptied at once: a second press would leave a second card.
    setSelected(null);
    // The target came in as an argument, so emptying the choice doesn't touch it. After a refusal
    // the picker is still there with nothing marked, and a target must be tapped again.
    inBackground("Sharing a card", shareContact(card, target, close));
  }

  function row(target: Target) {
    // Ids are compared, not objects, so the mark holds even if the list brings a new object for
    // the same chat.
    const isSelected = target.chatId === selected?.chatId;
    if (target.kind !== "person") {
      return (
        <ShareMediaComponent target={target} isItemSelected={isSelected} onPress={setSelected} />
      );
    }
    return (
      <Marked isSelected={isSelected}>
        <ContactComponent
          shareThisContact
          item={target.friend}
          isSelected={isSelected}
          onPress={() => setSelected(target)}
        />
      </Marked>
    );
  }

  const title = translateText(props.shareLink ? "SHARE_LINK" : "SHARE_CONTACT");
  return (
    <>
      <SettingHeaderComponent title={title} onBack={close}>
        {selected && (
          <TextButton data-testid="shareContactModal_share" onClick={() => share(selected)}>
            {translateText("SHARE")}
          </TextButton>
        )}
      </SettingHeaderComponent>
      <TargetBrowser
        offerOf={(directory) => offerForCard(directory, props.contactInfo)}
        placeholder="YARVO_NUMBER_NAME"
        renderTarget={row}
      />
    </>
  );
}

export function ShareContactModal(props: Props) {
  return (
    <Screen data-testid="shareContactModal">
      {props.shareThisContact ? <PickTarget {...props} /> : <PickContact {...props} />}
    </Screen>
  );
}
