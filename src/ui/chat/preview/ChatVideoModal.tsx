/*
 * Previews one video with a caption and sends it. The player judges for itself whether the browser
 * can show the file and puts a notice in its place if not. The modal holds the caption and the
 * send choices, builds the result from both and passes it to the caller's send, with useSendOnce
 * around the whole.
 */
import { useRef, useState } from "react";
import { trim } from "@/core/helpers/text";
import type { PropsOfModal } from "@/core/modals";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { processing } from "@/services/pickers/choose";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import { useFilled } from "@/ui/shell/navigation/useUnsaved";
import { usePauseOnInterruption } from "../session/interruptions";
import { useKeptCaption } from "./keptCaption";
import { PreviewFrame } from "./PreviewFrame";
import styles from "./preview.module.css";
import { outcomeOf } from "./sendChoices";
import { useSendChoices } from "./useSendChoices";
import { useSendOnce } from "./useSendOnce";

function Player({ file }: { file: Blob }) {
  const address = useBlobAddress(file);
  const player = useRef<HTMLVideoElement>(null);
  const [isPlayable, setPlayable] = useState(true);
  // Decided once, when the player appears: during a call the video waits for the person, and a
  // call that ends later doesn't set it off.
  const [playsAtOnce] = useState(() => !isInCall());
  usePauseOnInterruption(player);

  // Comes after the hooks, whose order must not change. With the video element gone no further
  // event can set the flag back, so the notice stays.
  if (!isPlayable) return <EmptyState icon="Video-01" text={translateText("VIDEO_NOT_PLAYABLE")} />;
  return (
    // biome-ignore lint/a11y/useMediaCaption: the person's own recording has no subtitles
    <video
      ref={player}
      src={address}
      autoPlay={playsAtOnce}
      controls
      playsInline
      disablePictureInPicture
      controlsList="nodownload nofullscreen noremoteplayback noplaybackrate"
      aria-label={translateText("VIDEO")}
      className={styles.medium}
      onError={() => setPlayable(false)}
      // A picture that the browser can't decode would play as sound alone.
      onLoadedData={({ currentTarget }) => setPlayable(currentTarget.videoWidth > 0)}
      onEnded={({ currentTarget }) => {
        // Back to the start, so the first picture is shown again instead of the last.
        currentTarget.currentTime = 0;
      }}
    />
  );
}

export function ChatVideoModal({
  image,
  send,
  callback: close,
  caption: words = "",
  ...opening
}: PropsOfModal<"ChatVideoModal">) {
  const [caption, setCaption] = useState(words);
  const sendOnce = useSendOnce(close);
  const leave = useFilled("ChatVideoModal", {
    isChanged: true,
    asks: caption !== "" && caption !== words,
    // Wrapped, so that close is called without arguments whatever leave is given.
    leave: () => close(),
  });
  const noteMessage = useKeptCaption(opening.chatId, caption);
  // The remaining props go through as they came, and the medium is fixed to video.
  const choosing = useSendChoices({ ...opening, medium: "VIDEO" });

  // What is viewed once goes out with an empty text, though the caption stays in the state in case
  // sending fails. The length is divided by 1000 and rounded, so a duration of 12600 becomes 13.
  async function sendNow() {
    const choices = outcomeOf(choosing.choices);
    const result = {
      ...choices,
      image: { ...image, text: choices.viewOnce ? "" : trim(caption) },
      videoLength: Math.round(image.duration / 1000),
    };
    const isStored = await processing("video", () => send(result, noteMessage));
    // Undefined stands for a send that stored nothing; otherwise sendOnce gets the same result
    // that was sent.
    return isStored ? result : undefined;
  }

  return (
    <PreviewFrame
      choosing={choosing}
      caption={caption}
      onCaptionChange={setCaption}
      onSend={() => void sendOnce(sendNow)}
      onClose={leave}
    >
      <Player file={image.file} />
    </PreviewFrame>
  );
}
