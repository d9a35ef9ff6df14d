import { use, useCallback, useMemo, useState } from "react";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { EAllModals, type ModalUpdateEvent, modalUpdates, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { createBackHandlers } from "@/device/shared/backHandlers";
import { initSendMessage } from "@/messaging/control/chats/opening";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { isSpared } from "@/ui/shell/modals/filled";
import { useIsFocused } from "@/ui/shell/navigation/place";
import { CoverUnderCall } from "@/ui/shell/overlays/CoverUnderCall";
import { LoadedView } from "@/ui/shell/views/LoadedView";
import { lazyView } from "@/ui/shell/views/lazyView";
import { OnItsWay } from "@/ui/shell/views/OnItsWay";
import { PlaceContext, useStanding } from "@/ui/shell/views/placeContext";
import { useChatSession } from "../session/context";
import { partnerOf } from "../session/peer";
import type { ChatSession } from "../session/types";
import { sendVideoNote, type VideoNote } from "./open";

type Request = PropsOfModal<"VideoMessageCameraModal">;

const recorder = lazyView(() => import("./VideoMessageRecorder"), "VideoMessageRecorder");

function isOurs(event: ModalUpdateEvent): event is ModalUpdateEvent<"VideoMessageCameraModal"> {
  return event.modalName === EAllModals.VideoMessageCameraModal;
}

function holdsNote(data: unknown): data is { videoResp: VideoNote } {
  return typeof data === "object" && data !== null && "videoResp" in data;
}

async function handOver(
  session: ChatSession,
  { otherUser, onVideoSend }: Request,
  note: VideoNote,
): Promise<boolean> {
  if (onVideoSend) return onVideoSend(note);
  if (!otherUser || "isGroup" in otherUser) return true;
  // Stored at once, since somebody may leave the chat as soon as the camera has closed.
  const isHere = partnerOf(session.get())?.userNumber === otherUser.userNumber;
  if (isHere) return sendVideoNote(session, note);
  const sent = initSendMessage(otherUser, "Video", { videoResp: note });
  inBackground("Leaving a video message", sent);
  return true;
}

/** The chat in front records the video notes that anybody asks for, and sends those left for it. */
export function VideoNoteCamera() {
  const session = useChatSession();
  const isFocused = useIsFocused();
  const [request, setRequest] = useState<Request>();
  const close = useCallback(() => setRequest(undefined), []);
  const chat = use(PlaceContext);
  const [backHandlers] = useState(createBackHandlers);
  // Another chat may open under a note that waits to be sent.
  const standing = useStanding(request !== undefined);
  // The way back leads from the camera to the chat, also while the recorder's code has yet to come.
  const place = useMemo(
    () => ({ ...chat, ...standing, leave: close, backHandlers }),
    [chat, standing, close, backHandlers],
  );

  useLocalEvent(modalUpdates, (event) => {
    if (!isOurs(event)) return;
    if (!event.showHide) close();
    else if (isFocused) setRequest(event.props ?? {});
  });
  useLocalEvent(EListners.closeAllModals, (spared) => {
    if (!isSpared(EAllModals.VideoMessageCameraModal, spared)) close();
  });
  useLocalEvent(EListners.callNotAnswredListner, ({ type, voiceData }) => {
    if (!isFocused || type !== "Video" || !holdsNote(voiceData)) return;
    inBackground("Sending a video message", sendVideoNote(session, voiceData.videoResp));
  });

  if (!request) return null;
  const props = {
    otherUser: request.otherUser,
    onClose: close,
    // Sends the note although the recorder may have gone meanwhile: "send" was pressed.
    async callback(note: VideoNote): Promise<void> {
      if (!(await handOver(session, request, note))) return;
      setRequest((current) => (current === request ? undefined : current));
    },
  };
  return (
    <CoverUnderCall
      open
      onClose={() => backHandlers.press() || close()}
      label={translateText("VIDEO_MESSAGE")}
      animation="fade"
      wide
    >
      <PlaceContext value={place}>
        <LoadedView view={recorder} props={props} meanwhile={<OnItsWay isDark />} />
      </PlaceContext>
    </CoverUnderCall>
  );
}
