/*
 * Draws the call button of a contact's row, for audio or video, with a label that names the
 * person. It is disabled while a call is running, and what a click does is left to the row.
 */
import { useIsInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";

interface ShortcutProps {
  /** Whom it calls. */
  name: string;
  /**
   * Left out, the button stands for an audio call.
   */
  isVideo?: boolean;
  onClick(): void;
}

/** The button in somebody's row that calls him. */
export function CallShortcut({ name, isVideo, onClick }: ShortcutProps) {
  return (
    <IconButton
      name={isVideo ? "VideoCall" : "Call"}
      variant="accent"
      label={translateText(isVideo ? "VIDEO_CALL_WITH" : "AUDIO_CALL_WITH", name)}
      disabled={useIsInCall()}
      onClick={onClick}
    />
  );
}
