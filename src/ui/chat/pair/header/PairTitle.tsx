/*
 * Draws the title of a pair's chat: the partner's portrait, name, number and presence, or a fixed
 * title for the note to self. The partner's title is a button that opens the details. Whether the
 * partner is known decides if the name or the number leads, and a single presence value settles
 * both the last line and how the second one is laid out.
 */
import { globalState } from "@/core/globalState";
import { ifTechSupport, isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { FirstCharComponent, NoteToSelfAvatar } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import { useQuietFocusEffect } from "@/ui/shell/navigation/place";
import { formatNumber, padNumber } from "@/wire/numbers";
import { DetailLine } from "../../header/DetailLine";
import styles from "../../header/header.module.css";
import { usePair, usePairSession } from "../context";
import { isPartnerBlocked } from "../state";
import { LastSeenComponent, usePresence } from "./LastSeenComponent";
import { openDetails } from "./openDetails";

/** A stranger chose their own name, so their number comes first and the name is set apart. */
function PartnerTitle() {
  const session = usePairSession();
  const user = usePair(({ peer }) => peer.person);
  const isEitherBlocked = usePair(isPartnerBlocked);
  // `openDetails` raises this flag, and it falls again when the chat regains the focus.
  useQuietFocusEffect(() => {
    globalState.activeProfile = false;
  });

  const isSpecial = isSpecialNumber(user.userNumber);
  // An empty number makes `usePresence` ask nobody and answer "hidden".
  const presence = usePresence(isSpecial || isEitherBlocked ? "" : user.userNumber);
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
  // The saved name is shown only for a contact who isn't official; an official number keeps its
  // alias even when it is saved. A stranger's alias is styled as a detail while the number leads,
  // and as the name when there is no number to show.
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

  // A stranger whose number may be shown gives number, then name. If it may not, the name leads
  // and `detail` is falsy, so the second line stays empty.
  const [lead, detail] = isKnown || !number ? [name, number] : [number, name];

  // `LastSeenComponent` draws a `DetailLine` of its own for each presence but "hidden". The one
  // here stands in for it then, so the title has one in either case.
  return (
    <button type="button" className={styles.title} onClick={() => openDetails(session)}>
      <FirstCharComponent user={user} size={38} className={styles.portrait} />
      <span className={styles.lines} data-testid="chatHeader_View_4">
        {lead}
        {presence.is === "hidden" ? <DetailLine>{detail}</DetailLine> : detail}
        <LastSeenComponent presence={presence} />
      </span>
    </button>
  );
}

export function PairTitle() {
  const isNoteToSelf = usePair((state) => state.isNoteToSelf);
  // The partner's hooks live in a component of their own, so a note to self watches nobody's
  // presence.
  if (!isNoteToSelf) return <PartnerTitle />;
  return (
    <span className={styles.title}>
      <NoteToSelfAvatar size={40} />
      <span className={styles.lines}>
        <span className={styles.name} data-testid="chatHeader_Text_2">
          {translateText("NOTE_TO_SELF")}
        </span>
        <DetailLine />
      </span>
    </span>
  );
}
