/*
 * Draws the banner of the shownBanner store into the column from ColumnContext, and lets the last
 * one linger while it leaves. A press or visible keyboard focus holds the banner until it ends. A
 * drag up hides it, and a drag down asks for its expanded form if it takes a reply. When it goes,
 * a shield lies over the place for a moment, and lost focus returns to where it came from.
 */
import { type FocusEvent, use, useEffect, useRef, useState, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import { mayShowChats, subscribeToLock } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { classNames } from "@/ui/kit/classNames";
import { useDrag } from "@/ui/kit/gestures/useDrag";
import { ColumnContext } from "@/ui/kit/layers/AppWindow";
import { hasLostFocus, isOutOfReach } from "@/ui/kit/layers/focus";
import { useLingering } from "@/ui/kit/layers/usePresence";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { messageFrom } from "@/wire/records/message";
import styles from "./banner.module.css";
import {
  cutBannerOff,
  expandBannerChannel,
  hideBanner,
  type ShownBanner,
  shownBanner,
  tellsOfClosedChat,
} from "./banners";
import { TopNotificationComponent } from "./TopNotificationComponent";

const SWIPE_PIXELS = 16;

/**
 * The release that `hold` returns is dropped, so this hold outlasts the finger's.
 */
function answer(banner: ShownBanner): void {
  banner.hold();
  emitLocalEvent(expandBannerChannel(messageFrom(banner.message).created), true);
}

/** A banner that left between press and release would take the tap along. */
function holdUnderFinger(): void {
  // This releases the banner that was there at the press, even if another has taken its place
  // before the finger lifts.
  const letGo = shownBanner.get()?.hold();
  const untilLetGo = new AbortController();
  function end(): void {
    untilLetGo.abort();
    letGo?.();
  }
  // The finger may lift outside the banner, so the window listens. Whichever event comes first
  // aborts the signal, which removes both listeners.
  for (const event of ["pointerup", "pointercancel"]) {
    addEventListener(event, end, { signal: untilLetGo.signal });
  }
}

/** So would one that leaves while the keyboard's focus is on it. */
function holdUnderFocus({ target }: FocusEvent): void {
  // Focus that a press gives to a button does not usually match, and holdUnderFinger covers the
  // press.
  if (!target.matches(":focus-visible")) return;
  const letGo = shownBanner.get()?.hold();
  target.addEventListener("blur", () => letGo?.(), { once: true });
}

/** Takes the focus back to where it was before it went into a banner: never to a field, which would raise the keyboard. */
function useWayBack(banner: ShownBanner | undefined) {
  const last = useRef<Element>(null);
  useEffect(() => {
    // One banner following another keeps the remembered element, and only the end of the last one
    // uses it.
    if (banner) return;
    const from = last.current;
    last.current = null;
    if (!from || isOutOfReach(from) || !hasLostFocus()) return;
    // A field gives way to its nearest ancestor with tabindex -1, which a script can focus without
    // a keyboard rising. Without such an ancestor the focus stays where it is.
    const stop = from.matches(":read-write") ? from.closest('[tabindex="-1"]') : from;
    if (stop instanceof HTMLElement) stop.focus({ preventScroll: true });
  }, [banner]);
  return ({ relatedTarget, currentTarget }: FocusEvent) => {
    // Steps between the banner's own buttons are passed over, so `last` stays the element outside.
    if (relatedTarget && !currentTarget.contains(relatedTarget)) last.current = relatedTarget;
  };
}

const LATE_TAP_MS = 400;

/** Whoever reaches for a banner that goes just then would press what lies there: in a chat, a call button. */
function useHasJustGone(banner: ShownBanner | undefined): boolean {
  const [last, setLast] = useState(banner);
  const [gone, setGone] = useState<ShownBanner>();
  // State set while rendering makes React draw again before it commits, so the shield comes in the
  // same update that takes the banner away. A first banner, with none before it, sets no shield.
  if (banner !== last) {
    setLast(banner);
    if (last) setGone(last);
  }
  useEffect(() => {
    if (!gone) return;
    // Another banner that goes starts the wait anew: with one gone at 0 ms and the next at 300,
    // the shield stays until 700.
    const timer = setTimeout(() => setGone(undefined), LATE_TAP_MS);
    return () => clearTimeout(timer);
  }, [gone]);
  return gone !== undefined;
}

/** Drag it up to send it away, and down to answer the message. */
export function BannerHost() {
  const column = use(ColumnContext);
  const banner = useStore(shownBanner);
  const hasJustGone = useHasJustGone(banner);
  const noteWayBack = useWayBack(banner);
  const inUse = {
    onPointerDown: holdUnderFinger,
    onFocus(event: FocusEvent): void {
      noteWayBack(event);
      holdUnderFocus(event);
    },
  };
  const lingering = useLingering(banner);
  const mayLinger = useSyncExternalStore(subscribeToLock, mayShowChats);
  // Where the lock or tellsOfClosedChat forbids lingering, the store's own value counts, so a
  // banner that has ended vanishes without its way out.
  const shown = mayLinger && !tellsOfClosedChat(lingering) ? lingering : banner;
  useLocalEvent(EListners.closeAllModals, cutBannerOff);
  useLocalEvent(EListners.lockChanged, () => mayShowChats() || cutBannerOff());
  const swipe = useDrag({
    axis: "y",
    // This acts during the drag, not at its end: -17 hides, while -16 to 16 does nothing. It reads
    // `banner`, not `shown`, so one that is leaving can't be answered.
    onMove(distance) {
      if (distance < -SWIPE_PIXELS) hideBanner();
      else if (distance > SWIPE_PIXELS && banner?.reply) answer(banner);
    },
    onEnd() {},
  });
  // The hooks above must run on every draw, so this return comes after them.
  if (!column) return null;

  return createPortal(
    <div aria-live="polite" className={styles.host}>
      {hasJustGone && <div aria-hidden className={styles.shield} />}
      {shown && (
        <div
          key={messageFrom(shown.message).conversationId}
          className={classNames(styles.chat, !banner && styles.leaving)}
          {...inUse}
        >
          <TopNotificationComponent
            key={shown.id}
            isLeaving={!banner}
            swipe={swipe}
            friend={shown.sender}
            message={shown.message}
            isMentioned={shown.sender.isMentioned}
            onPress={() => shown.end(true)}
            onReply={shown.reply && (() => answer(shown))}
            messageCallback={(text) => {
              const sent = shown.reply?.(text);
              if (sent) inBackground("Answering from a banner", sent);
            }}
            onWrite={shown.draft?.keep}
            onLeave={() => {
              // Unless the banner was cut off, its draft is emptied before it is published; a cut
              // one hands on what was written.
              if (!shown.isCutOff) shown.draft?.keep("");
              // At once: the chat that takes the banner's place reads the draft.
              shown.draft?.publish();
            }}
          />
        </div>
      )}
    </div>,
    column,
  );
}
