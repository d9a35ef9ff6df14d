/*
 * Draws the title of a chat with one person as a single button that leads to the details. Whether
 * that person is known, as a contact or an official account, decides the order and style of name
 * and number. `openDetails` sets `globalState.activeProfile`, and the focus effect here clears it
 * again.
 */
import { globalState } from "@/core/globalState";
import { ifTechSupport, isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import { useFocusEffect } from "@/ui/shell/navigation/place";
import { formatNumber, padNumber } from "@/wire/numbers";
import { useChat, useChatSession } from "../session/context";
import { isBlocked } from "../session/state";
import styles from "./header.module.css";
import { LastSeenComponent } from "./LastSeenComponent";
import { openDetails } from "./openDetails";

/** A stranger chose their own name, so their number comes first and the name is set apart. */
export function PartnerTitle() {
  const session = useChatSession();
  const user = useChat(({ otherUser }) => otherUser);
  const isEitherBlocked = useChat(isBlocked);
  useFocusEffect(() => {
    globalState.activeProfile = false;
  });

  const isSpecial = isSpecialNumber(user.userNumber);
  // A special number is shown whatever `hideQuon` says and has no last-seen line. A support
  // account is official too, but still follows `hideQuon` and keeps that line.
  const isOfficial = isSpecial || ifTechSupport(user.userNumber);
  const isKnown = isOfficial || user.isInMyContacts;
  // Despite its name, `hideQuon` is true while the number may be shown.
  const number = (isSpecial || user.hideQuon) && (
    <span
      className={classNames("quon one-line", isKnown ? styles.detail : styles.lead)}
      data-testid={isKnown ? "chatHeader_Text_3" : "chatHeader_Text_4"}
    >
      {translateText("QUON_LINE", formatNumber(padNumber(user.userNumber)))}
    </span>
  );
  // A contact appears under `userName`, everybody else under `userAlias`, even an official account
  // among the contacts. When a stranger's number may not be shown, `number` is false, and the
  // alias stands alone in the style of a name.
  const name = (
    <span
      className={classNames(
        "one-line",
        !isKnown && number ? styles.detail : styles.name,
        !isKnown && styles.alias,
      )}
      data-testid={isKnown ? "chatHeader_Text_2" : "chatHeader_Text_5"}
    >
      {user.isInMyContacts && !isOfficial ? user.userName : user.userAlias}
    </span>
  );

  return (
    <button type="button" className={styles.title} onClick={() => openDetails(session)}>
      <FirstCharComponent user={user} size={38} />
      <span className={styles.lines} data-testid="chatHeader_View_4">
        {isKnown ? name : number}
        {isKnown ? number : name}
        {!isSpecial && !isEitherBlocked && <LastSeenComponent userNumber={user.userNumber} />}
      </span>
    </button>
  );
}
