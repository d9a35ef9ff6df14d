/*
 * Shows tutorial videos in a modal, one to a page, each with its title and description. A single
 * page number drives it: the pager and the dots read and set it, and it decides which page holds a
 * video element. Going back tells the opener first and then closes the modal.
 */
import { useState } from "react";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import type { Tutorial } from "@/core/store/types";
import { translateText } from "@/core/texts";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { PageDots, Pager } from "@/ui/kit/frame/Pager";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import styles from "./help.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    TutorialVideosModal: { videos: readonly Tutorial[]; closeCallback?(): void };
  }
}

export function TutorialVideosModal(props: PropsOfModal<"TutorialVideosModal">) {
  const { videos, closeCallback } = props;
  // Only the page with this number has a video element. Turning from 0 to 1 removes the first one,
  // which ends its sound, and turning back creates it anew, at the beginning.
  const [page, setPage] = useState(0);

  // Needs no page or playback state of its own to clean up, since that goes when the modal is
  // unmounted.
  function close(): void {
    closeCallback?.();
    emitModalData("TutorialVideosModal", false);
  }

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("TUTORIALS")} onBack={close} />
      {videos.length === 0 && (
        <EmptyState icon="TutorialsLogoThemeIcon" text={translateText("NO_TUTORIALS")} />
      )}
      <Pager page={page} onPageChange={setPage} className={styles.pages}>
        {videos.map(({ url, title, description }, index) => (
          <figure key={url} className={styles.lesson}>
            {index === page && (
              // biome-ignore lint/a11y/useMediaCaption: the videos come from outside, without captions
              <video src={url} controls playsInline preload="metadata" aria-label={title} />
            )}
            <figcaption>
              <h2 dir="auto">{title}</h2>
              <p dir="auto">{description}</p>
            </figcaption>
          </figure>
        ))}
      </Pager>
      {videos.length > 1 && (
        <PageDots
          count={videos.length}
          page={page}
          onPageChange={setPage}
          className={styles.dots}
        />
      )}
    </Screen>
  );
}
