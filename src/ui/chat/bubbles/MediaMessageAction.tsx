/*
 * Turns the action named in a message's content into a button that runs it. The content is only
 * data, so the action is checked against the known ones before it serves as a key or reaches the
 * handler.
 */
import { inBackground } from "@/core/debugLog";
import { marketingActions } from "@/core/theme/marketingActions";
import { handleMarketingActions } from "@/services/menus/marketingActions";
import { Icon } from "@/ui/kit/icons/Icon";
import { isMemberOf } from "@/wire/enumeration";
import { EMarketingActions } from "@/wire/enums";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import styles from "./buttons.module.css";

/** The button that an official account's message names. Draw it for no other author. */
export function MediaMessageAction({ message }: { message: MessageRecord }) {
  const { action, buttonText, button } = visualContentOf(message.content);
  // An action this app doesn't know draws no button. Past this check `marketingActions[action]`
  // has a valid key, and its name is the label when the content brings none.
  if (!isMemberOf(EMarketingActions, action)) return null;
  return (
    <button
      type="button"
      className={styles.official}
      onClick={() => inBackground("An official message's action", handleMarketingActions(action))}
    >
      <span data-testid="settingItem_Text_1" className="grow">
        {buttonText || button || marketingActions[action].actionName}
      </span>
      <Icon name="caret-right" size={14} />
    </button>
  );
}
