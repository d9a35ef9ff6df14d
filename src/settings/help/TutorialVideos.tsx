/*
 * Leafs through tutorial videos in one player, used both by a modal and by a screen of its own.
 * The player keeps the number of the current page and tells each video what follows from it:
 * whether it is current and whether it is next to the current one. The two wrappers differ in the
 * list they give and in what going back does.
 */
import { useState } from "react";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import type { Tutorial } from "@/core/store/types";
import { translateText } from "@/core/texts";
import { PagerArrows } from "@/ui/home/tours/PagerArrows";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Pager } from "@/ui/kit/frame/Pager";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useLeave } from "@/ui/shell/navigation/place";
import styles from "./help.module.css";
import { TutorialVideo } from "./TutorialVideo";

declare module "@/core/modals" {
  interface ModalProps {
    TutorialVideosModal: { videos: readonly Tutorial[]; closeCallback?(): void };
  }
}

function Player({ videos, onBack }: { videos: readonly Tutorial[]; onBack?: () => void }) {
  // The pager and the arrows both read and set this number, so they can't disagree. With five
  // videos and page 2, the videos 1, 2 and 3 are near and only 2 is current.
  const [page, setPage] = useState(0);
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("TUTORIALS")} onBack={onBack} />
      {videos.length === 0 ? (
        <EmptyState icon="TutorialsLogoThemeIcon" text={translateText("NO_TUTORIALS")} />
      ) : (
        <Pager page={page} onPageChange={setPage} className={styles.pages}>
          {videos.map((video, index) => (
            <TutorialVideo
              key={video.url}
              video={video}
              isCurrent={index === page}
              isNear={Math.abs(index - page) <= 1}
            />
          ))}
        </Pager>
      )}
      {videos.length > 1 && (
        <PagerArrows page={page} total={videos.length} onPageChange={setPage} />
      )}
    </Screen>
  );
}

export function TutorialVideosModal(props: PropsOfModal<"TutorialVideosModal">) {
  const { videos, closeCallback } = props;

  // The opener's callback is optional and runs first; if it threw, the modal would stay open.
  function close(): void {
    closeCallback?.();
    emitModalData("TutorialVideosModal", false);
  }

  return <Player videos={videos} onBack={close} />;
}

/** As a screen of its own it is given no videos. */
export function TutorialVideos() {
  return <Player videos={[]} onBack={useLeave()} />;
}
