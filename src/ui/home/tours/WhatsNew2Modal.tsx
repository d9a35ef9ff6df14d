/*
 * Shows a full-screen tour that pairs stored picture paths with captions by position. The paths
 * must be in `globalState.imagesPath` before the modal mounts, since they are read once there and
 * later changes go unnoticed. The pager and the arrows share one page state, which also decides
 * how the skip button looks.
 */
import { useState } from "react";
import { globalState } from "@/core/globalState";
import { EAllModals, emitModalData, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { CachedImageComponent } from "@/ui/kit/avatar/CachedImageComponent";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { classNames } from "@/ui/kit/classNames";
import { Pager } from "@/ui/kit/frame/Pager";
import { Screen } from "@/ui/kit/frame/Screen";
import { PagerArrows } from "./PagerArrows";
import styles from "./tours.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    WhatsNew2Modal: { closeCallback?(): void };
  }
}

/** In the order of the server's pictures. */
const CAPTIONS = [
  { title: "TOUR_QUON", text: "TOUR_QUON_TEXT" },
  { title: "TOUR_MESSAGES", text: "TOUR_MESSAGES_TEXT" },
  { title: "TOUR_PIN", text: "TOUR_PIN_TEXT" },
] as const;

export function WhatsNew2Modal({ closeCallback }: PropsOfModal<"WhatsNew2Modal">) {
  const [paths] = useState(() => globalState.imagesPath ?? []);
  const [page, setPage] = useState(0);
  // With two paths only the first two captions become pages, and paths beyond the captions are
  // ignored.
  const captions = CAPTIONS.slice(0, paths.length);
  // Of three captions, page 2 is the last. With none the bound is -1, so page 0 already counts as
  // the end.
  const isAtEnd = page >= captions.length - 1;

  // The owner's callback, if one was given, runs before the modal is told to close.
  function skip(): void {
    closeCallback?.();
    emitModalData(EAllModals.WhatsNew2Modal, false);
  }

  return (
    <Screen>
      <div className={styles.top}>
        <TextButton className={classNames(styles.skip, isAtEnd && styles.onlyWay)} onClick={skip}>
          {translateText("SKIP")}
        </TextButton>
      </div>
      <Pager page={page} onPageChange={setPage} className={styles.pages}>
        {captions.map(({ title, text }, index) => (
          <div key={title} className={styles.page}>
            <CachedImageComponent url={paths[index]} className={styles.picture} />
            <div className={styles.caption}>
              <h2>{translateText(title)}</h2>
              <p>{translateText(text)}</p>
            </div>
          </div>
        ))}
      </Pager>
      <PagerArrows page={page} total={captions.length} onPageChange={setPage} />
    </Screen>
  );
}
