import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { deleteLocalFilesWithoutAddingGarbage } from "@/core/media/mediaFiles";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useIsFocused } from "@/ui/shell/navigation/place";
import { EMsgTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { useChatSession } from "../../session/context";
import { sendFile } from "../../session/sending";

/** Sends what was recorded for somebody who didn't answer a call. Their chat is in front by then. */
export function LeftVoice() {
  const session = useChatSession();
  const isFocused = useIsFocused();

  /** The file becomes the message's own, unless there is none. */
  async function send(path: string, voiceDuration: string): Promise<void> {
    const isStored = await sendFile(session, {
      type: EMsgTypes.voice,
      paths: [path],
      imageMetaData: { voiceDuration },
      metaData: { isVoiceAltered: false },
    });
    if (!isStored) await deleteLocalFilesWithoutAddingGarbage(path);
  }

  useLocalEvent(EListners.callNotAnswredListner, ({ type, voiceData }) => {
    if (!isFocused || type !== "VoiceMail") return;
    const { data, recordTimer } = recordFrom(voiceData);
    const path = textFrom(recordFrom(data).content);
    if (path) inBackground("Sending a voice message", send(path, textFrom(recordTimer)));
  });
  return null;
}
