/*
 * Draws the quick menu of the home screen: a scrim, a heading for screen readers and a card with
 * four ways to start something. Two entries navigate to a screen and two call the home actions
 * directly. Scrim and card share one closing function, which switches the modal off by event.
 */
import { EAllModals, emitModalData } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { Scrim } from "@/ui/kit/layers/Layer";
import { MenuCard } from "@/ui/kit/layers/Menu";
import { showAddFriendOptions, showCreateGroup } from "../actions/entries";
import styles from "./panels.module.css";

/**
 * Built once when the module loads, so it holds text keys; the words are looked up at each render.
 */
const ENTRIES = [
  { text: "ADD_NEW_CONTACTS", icon: "addContact", onPress: showAddFriendOptions },
  {
    text: "NEW_MESSAGE",
    icon: "create",
    onPress: () => navigationEmit({ type: "navigate", routeName: Screens.directMessage }),
  },
  {
    text: "NEW_CALL",
    icon: "newCallIcon",
    onPress: () => navigationEmit({ type: "navigate", routeName: Screens.friendsNRequests }),
  },
  { text: "CREATE_NEW_GROUP", icon: "newMessages", onPress: showCreateGroup },
] as const;

const close = () => emitModalData(EAllModals.MenuModal, false);

export function MenuModal() {
  const label = translateText("QUICK_MENU");
  return (
    <>
      <Scrim onPress={close} />
      <h2 className="unseen">{label}</h2>
      <MenuCard
        anchor={null}
        label={label}
        className={styles.menu}
        items={ENTRIES.map(({ text, ...entry }) => ({ ...entry, label: translateText(text) }))}
        onClose={close}
      />
    </>
  );
}
