import { callContact } from "@/contacts/calling";
import { isSpecialNumber } from "@/core/helpers/people";
import { navigationEmit, Screens } from "@/core/navigation";
import { useIsConnecting } from "@/core/state/socket";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { canCallUser } from "@/services/chat/callCheck";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import type { MenuItem } from "@/ui/kit/layers/Menu";
import { ChatMenu } from "../../header/ChatMenu";
import styles from "../../header/header.module.css";
import { usePair, usePairSession } from "../context";
import { hasBegun, type PairState } from "../state";

function isCallable({ isNoteToSelf, peer }: PairState): boolean {
  return !isNoteToSelf && !isSpecialNumber(peer.person.userNumber) && canCallUser(peer.person);
}

function CallButtons() {
  const session = usePairSession();
  const canCall = usePair(isCallable);
  const isConnecting = useIsConnecting();
  const isBusy = useAppSelector((state) => state.isCallButtonsDisabled);
  if (!canCall || isConnecting) return null;

  const call = (isAudio: boolean) => () => callContact(session.get().peer.person, isAudio);
  const button = { variant: "accent", disabled: isBusy } as const;
  return (
    <div className={styles.calls} data-testid="chatHeader_View_6">
      <IconButton
        name="VideoCall"
        label={translateText("VIDEO_CALL")}
        {...button}
        onClick={call(false)}
      />
      <IconButton
        name="Call"
        label={translateText("AUDIO_CALL")}
        {...button}
        onClick={call(true)}
      />
    </div>
  );
}

/** These have no way to search, or to change its looks, from a profile. */
function hasMenu({ isNoteToSelf, peer }: PairState): boolean {
  return isNoteToSelf || isSpecialNumber(peer.person.userNumber);
}

export function PairActions() {
  const session = usePairSession();
  const isMenuShown = usePair(hasMenu);
  const canChangeLooks = usePair((state) => state.isNoteToSelf && hasBegun(state));
  const looks: MenuItem = {
    label: translateText("CHAT_THEME"),
    icon: "ChangeTheme",
    onPress() {
      const { chatId, peer } = session.get();
      const params = { chatId, otherUser: peer.person };
      navigationEmit({ type: "navigate", routeName: Screens.SelectWallpaper, params });
    },
  };
  return (
    <>
      <CallButtons />
      {isMenuShown && <ChatMenu more={canChangeLooks ? [looks] : []} />}
    </>
  );
}
