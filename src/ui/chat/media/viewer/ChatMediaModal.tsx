/*
 * Fills the window with a chat's pictures and videos, one page on screen at a time. The paging
 * hook supplies the pages, the current index and the newest state of a message, which feeds the
 * header and the captions. The viewer itself keeps two things: whether the controls are tapped
 * away, and which page it was opened on. Every way out, from the back button to a timer that runs
 * down, ends in the same onPress of the modal's props.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { inBackground } from "@/core/debugLog";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { holdScreenSecure } from "@/services/security/screenCapture";
import { formatReactionDateTime } from "@/services/texts/timeLabels";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import { Icon } from "@/ui/kit/icons/Icon";
import { formatNumber } from "@/wire/numbers";
import type { MessageRecord } from "@/wire/records/message";
import { deadlineOf } from "../../bubbles/disappearing/expiry";
import { TimerComponent } from "../../bubbles/disappearing/TimerComponent";
import { nameOf } from "../../bubbles/people/names";
import { usePerson } from "../../bubbles/people/usePerson";
import { captionOf } from "../../bubbles/pictures/Caption";
import { mayPassOn, saveMedia } from "../passOn/saveMedia";
import { ChatMediaPage } from "./ChatMediaPage";
import { PageStrip } from "./PageStrip";
import { Stage } from "./Stage";
import { usePaging } from "./usePaging";
import styles from "./viewer.module.css";

function Header(props: { message: MessageRecord; path: string; onClose(): void }) {
  const { message, path, onClose } = props;
  const { isMine, user, time, metaData } = message;
  // A hook can't be skipped, so an own message looks up an empty number. The result isn't used
  // then, as the title says YOU.
  const author = usePerson(isMine ? "" : user);
  // Without a person for this number, the formatted number serves as the name.
  const name = author ? nameOf(author) : formatNumber(user);
  return (
    <header {...marksFocus} className={classNames(styles.chrome, styles.header)}>
      <IconButton name="Back-01" label={translateText("BACK")} onClick={onClose} />
      <div className="grow">
        <h2 className="one-line">{isMine ? translateText("YOU") : name}</h2>
        <p className="one-line">{formatReactionDateTime(time)}</p>
      </div>
      {deadlineOf(message) !== null && (
        <TimerComponent
          data={message.duration}
          startTimer={message.bubbleMessageAddedTime}
          callback={onClose}
          className={styles.countdown}
        />
      )}
      {metaData.viewOnce && (
        <Icon name="ViewOnce" label={translateText("VIEW_ONCE")} className={styles.mark} />
      )}
      {mayPassOn(message) && (
        <IconButton
          name="Save-01"
          label={translateText("SAVE")}
          onClick={() => inBackground("Saving a file", saveMedia(message, path))}
        />
      )}
    </header>
  );
}

/** A browser can't refuse a screenshot. It can go dark while another window, such as a capture tool, is in front. */
function ViewOnceCover() {
  const [isCovered, setCovered] = useState(false);
  // Passed as the effect itself, so what it returns is what React runs when the cover unmounts.
  useEffect(holdScreenSecure, []);
  useEffect(() => {
    // The controller serves as the listeners' options, which read its signal. One abort removes
    // both.
    const mounted = new AbortController();
    addEventListener("blur", () => setCovered(true), mounted);
    addEventListener("focus", () => setCovered(false), mounted);
    return () => mounted.abort();
  }, []);
  return isCovered && <div className={styles.cover} />;
}

function Viewer(props: PropsOfModal<"ChatMediaModal">) {
  const { pages, index, latest, turnTo } = usePaging(props);
  const current = pages[index];
  // Holds the page the viewer was opened on, until another one becomes current. A video starts by
  // itself only on that page.
  const [openingKey, setOpeningKey] = useState(current?.key);
  const [isBare, setBare] = useState(false);
  const close = () => props.onPress();
  // There is no page at the index, for instance when none are left.
  const isOver = !current;
  // Lets the effect below call the newest onPress without running again each time the props
  // change.
  const onOver = useEffectEvent(close);

  // Closing changes state outside this component, so it waits for an effect and isn't done while
  // rendering.
  useEffect(() => {
    if (isOver) onOver();
  }, [isOver]);
  // Cleared for good at the first turn. Opened on A and turned to B, the key is dropped, so A
  // doesn't start its video again when turned back to. The check for a key also ends the repeated
  // render that setting state here causes.
  if (openingKey && openingKey !== current?.key) setOpeningKey(undefined);

  return (
    <Stage onClose={close} isBare={isBare}>
      {current && <Header message={latest(current)} path={current.path} onClose={close} />}
      <PageStrip pages={pages} index={index} onTurn={turnTo}>
        {(page, isCurrent) => (
          <ChatMediaPage
            page={page}
            caption={captionOf(latest(page), true)}
            isCurrent={isCurrent}
            isOpening={page.key === openingKey}
            onTap={() => setBare(!isBare)}
            onPlay={() => setBare(false)}
            onOver={close}
          />
        )}
      </PageStrip>
      {current?.message.metaData.viewOnce && <ViewOnceCover />}
    </Stage>
  );
}

/** A chat's pictures and videos, filling the window. */
export function ChatMediaModal(props: PropsOfModal<"ChatMediaModal">) {
  // A second opening may come while the first still fades out.
  return <Viewer key={props.allMessasges[props.selectedMsg]?.id} {...props} />;
}
