/*
 * Draws the top of the chat list in one of two modes. While chats are being selected it offers
 * cancelling and erasing; otherwise it shows the account, or what is being waited for, beside the
 * buttons for contacts, groups and the menu. The mode and the selected chats live in the app
 * store, which the controls read and change, while the wait is put together from the socket's and
 * the store's state.
 */
import { useIsConcealing } from "@/core/appLock";
import { useOwnRecord } from "@/core/corvel";
import { useStore } from "@/core/createStore";
import { EAllModals, emitModalData } from "@/core/modals";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { createLongWait, useConnectionWait } from "@/core/state/waits";
import { appStore, updateConversationSelection, useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { attempt } from "@/ui/kit/attempt";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { ActivityIndicator, CustomBarLoader } from "@/ui/kit/marks/Progress";
import { showTab } from "@/ui/shell/navigation/navigator";
import { useBackHandler } from "@/ui/shell/navigation/place";
import { wantsToHearOfMessages } from "@/wire/wishes";
import { showAddFriendOptions, showCreateGroup } from "../actions/entries";
import { homeDeeds } from "../homeDeeds";
import { AccountSummary } from "./AccountSummary";
import styles from "./header.module.css";

/**
 * True while connected with at least one of the two flags still unset: direct messages done but
 * groups not gives true. Offline it is false whatever the flags say.
 */
function isDecryptingNow(): boolean {
  const { isSocketProcessed, isSocketGroupProcessed } = appStore.getState();
  const isCaughtUp = isSocketProcessed.isProcessed && isSocketGroupProcessed.isProcessed;
  return isSocketConnected() && !isCaughtUp;
}

/**
 * The answer depends on both stores, so both are subscribed to; with one missing, a change there
 * could go unnoticed.
 */
const isStillDecrypting = createLongWait(isDecryptingNow, [
  socketState.subscribe,
  appStore.subscribe,
]);

/**
 * Returns the key of the text to show, or undefined when there is nothing to wait for. Connecting
 * goes before decrypting. The hooks all run before the first return, since React needs the same
 * ones on each render.
 */
function useWait() {
  const connecting = useConnectionWait();
  const isDecrypting = useStore(isStillDecrypting);
  const isConcealing = useIsConcealing();
  if (connecting) return connecting;
  // The empty app has nothing to decrypt.
  return isDecrypting && !isConcealing ? "DECRYPTING" : undefined;
}

/**
 * Anything but a plain true, undefined included, counts as not erased and leaves the selection
 * standing.
 */
const askToErase = async (chatIds: readonly string[]) =>
  (await homeDeeds.ask((deeds) => deeds.askToEraseChats(chatIds))) === true;

function endSelection(): void {
  appStore.dispatch(updateConversationSelection(false));
}

/**
 * Rendered only in selection mode, so going back ends the selection just while there is one.
 */
function SelectionControls({ onErased }: { onErased: () => void }) {
  useBackHandler(() => {
    endSelection();
    return true;
  });

  async function onSelectionDelete(): Promise<void> {
    // Read at the press and not during rendering, so the ids are those selected at that moment.
    const chatIds = Object.keys(appStore.getState().conversationSelection.selectionArray);
    // Starts as true so that an exception, which skips the assignment below, still ends the
    // selection while the error travels on to `attempt`. Someone who declines sets it to false and
    // keeps the selection.
    let isOver = true;
    try {
      // With nothing selected there is no question to ask, and the mode simply ends.
      isOver = chatIds.length === 0 || (await askToErase(chatIds));
    } finally {
      // Also when a chat couldn't be erased: the others are gone, and would still count as
      // selected.
      if (isOver) {
        endSelection();
        onErased();
      }
    }
  }

  return (
    <>
      <TextButton className={styles.cancel} onClick={endSelection}>
        {translateText("CANCEL")}
      </TextButton>
      <IconButton
        name="Delete-01"
        label={translateText("ERASE_SELECTED_CHATS")}
        className={styles.erase}
        onClick={() => attempt("Erasing chats", onSelectionDelete)}
      />
    </>
  );
}

/**
 * A wait takes the place of the account but leaves the buttons usable. The loader bar stands
 * outside the choice of mode, so it shows during a selection too.
 */
export function HomeHeader({ onErased }: { onErased: () => void }) {
  const user = useOwnRecord();
  const wait = useWait();
  const isSelecting = useAppSelector((state) => state.conversationSelection.isSelection);
  const isConcealing = useIsConcealing();
  // After the decoy PIN the settings show no such choice.
  const isSilenced = !isConcealing && !wantsToHearOfMessages(user);

  return (
    <header className={styles.header}>
      <h1 className="unseen">{translateText("MESSAGES")}</h1>
      {isSelecting ? (
        <SelectionControls onErased={onErased} />
      ) : (
        <>
          {/* Always there: screen readers only announce changes to a region that they know already. */}
          <div role="status" className={wait ? styles.waiting : "unseen"}>
            {wait && (
              <>
                <ActivityIndicator size={18} />
                <span className="one-line">{translateText(wait)}...</span>
              </>
            )}
          </div>
          {!wait && <AccountSummary user={user} />}
          {isSilenced && (
            <button type="button" className={styles.silenced} onClick={() => showTab("Settings")}>
              <Icon name="DND" size={18} />
              {translateText("DO_NOT_DISTURB")}
            </button>
          )}
          <IconButton
            name="addContact"
            label={translateText("ADD_CONTACT")}
            onClick={showAddFriendOptions}
          />
          <IconButton
            name="newMessages"
            label={translateText("NEW_GROUP")}
            onClick={showCreateGroup}
          />
          <IconButton
            name="PlusIcon"
            variant="filled"
            label={translateText("QUICK_MENU")}
            onClick={() => emitModalData(EAllModals.MenuModal, true)}
          />
        </>
      )}
      {wait && <CustomBarLoader className={styles.loader} />}
    </header>
  );
}
