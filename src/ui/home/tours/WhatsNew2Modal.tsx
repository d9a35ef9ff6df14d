import { useRef, useState } from "react";
import { globalState } from "@/core/globalState";
import { EAllModals, emitModalData, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { CachedImageComponent } from "@/ui/kit/avatar/CachedImageComponent";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Pager } from "@/ui/kit/frame/Pager";
import { Screen } from "@/ui/kit/frame/Screen";
import { PaginationComponent } from "./PaginationComponent";
import styles from "./tours.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    WhatsNew2Modal: { closeCallback?(): void };
  }
}

/** A double tap turns one page. */
const ARROW_REST_MS = 400;

/** In the order of the server's pictures. */
const CAPTIONS = [
  { title: "TOUR_QUON", text: "TOUR_QUON_TEXT" },
  { title: "TOUR_MESSAGES", text: "TOUR_MESSAGES_TEXT" },
  { title: "TOUR_PIN", text: "TOUR_PIN_TEXT" },
] as const;

export function WhatsNew2Modal({ closeCallback }: PropsOfModal<"WhatsNew2Modal">) {
  const [paths] = useState(() => globalState.imagesPath ?? []);
  const [page, setPage] = useState(0);
  const restsUntil = useRef(0);
  const captions = CAPTIONS.slice(0, paths.length);

  function turn(by: number): void {
    if (performance.now() < restsUntil.current) return;
    restsUntil.current = performance.now() + ARROW_REST_MS;
    setPage(page + by);
  }

  function skip(): void {
    closeCallback?.();
    emitModalData(EAllModals.WhatsNew2Modal, false);
  }

  return (
    <Screen>
      <div className={styles.top}>
        <TextButton className={styles.skip} onClick={skip}>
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
      <div className={styles.arrows}>
        <IconButton
          name="Back-01"
          label={translateText("BACK")}
          disabled={page === 0}
          onClick={() => turn(-1)}
        />
        <PaginationComponent
          staticPagination
          index={page}
          total={captions.length}
          scrollTo={setPage}
        />
        <IconButton
          name="Back-01"
          label={translateText("NEXT")}
          className={styles.forward}
          disabled={page >= captions.length - 1}
          onClick={() => turn(1)}
        />
      </div>
    </Screen>
  );
}
