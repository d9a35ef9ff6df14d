/*
 * Shows the chat's camera and hands back what it took: a tap takes a photo, a hold records a
 * video. ChatCamera owns the studio and the photos taken so far, while Camera draws the screen and
 * turns presses into calls. Without `image` the first photo ends the session; with it, even if it
 * is an empty list, photos gather in `added` until they are sent, and no video can be recorded.
 * Every way out goes through `callback`, which gets photos, a clip or nothing.
 */
import { useRef, useState } from "react";
import { alertService } from "@/core/alerts";
import { useStore } from "@/core/createStore";
import { inBackground, logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import type { LiveCamera } from "@/device";
import { browseMultipleImages, type Photo, readPhoto } from "@/services/pickers/photos";
import { minutesAndSeconds } from "@/services/texts/formats";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { useFilled } from "@/ui/shell/navigation/useUnsaved";
import styles from "./camera.module.css";
import { Finder, FlashButton, FlipButton } from "./Finder";
import { ImageStack } from "./ImageStack";
import { Shutter } from "./Shutter";
import { notice, type Studio } from "./studio";
import { useFlash, useStudio } from "./useStudio";

/** As long as the frame of `camera.module.css` shows. */
const FRAME_MS = 300;
/** What is sent is hardly larger, and a phone that records more drops frames. */
const SHORT_SIDE = 1080;

type CameraProps = PropsOfModal<"ChatCameraModal">;

interface StackProps extends CameraProps {
  studio: Studio;
  /** The photos that were taken since it was opened, if several are wanted. */
  added: readonly Photo[];
  onAdd(photo: Photo): void;
}

function Camera({ studio, image, videoOnly, added, onAdd, callback }: StackProps) {
  const { camera, phase, seconds } = useStore(studio);
  const isRecording = phase === "recording";
  const flash = useFlash(studio, isRecording);
  const place = useRef<HTMLDivElement>(null);
  /** The photo that is still being made. */
  const coming = useRef<Promise<Photo | undefined>>(undefined);
  const [frames, setFrames] = useState(0);
  // Those handed in come first and count towards the limit, but only `added` is handed back.
  const stack = [...(image ?? []), ...added];
  const leave = useFilled("ChatCameraModal", {
    isChanged: added.length > 0,
    leave: () => callback(),
  });

  // Gives the notice to show instead of taking a photo, or undefined if one may be taken. With a
  // limit of 10, 7 photos handed in and 3 added, the next tap is refused.
  function refusal(): (() => void) | undefined {
    const most = globalState.imagesSelectionLimitFromGallery;
    if (videoOnly) {
      const title = translateText("VIDEO_ONLY");
      return () => alertService.show(translateText("HOLD_THE_BUTTON_TO_RECORD"), { title });
    }
    return stack.length >= most ? () => notice("PICTURE_LIMIT_TEXT", most) : undefined;
  }

  // A failure is logged, told to the person and turned into undefined, so takePicture and
  // sendStack can both await the photo without a catch of their own.
  async function makePhoto(by: LiveCamera, shape: number): Promise<Photo | undefined> {
    try {
      const photo = await readPhoto(await by.takePhoto({ flash: flash.mode, shape }));
      // The app may have been left, or locked, meanwhile.
      return studio.get().camera === by ? photo : undefined;
    } catch (error) {
      logFailure("Taking a photo", error);
      notice("PHOTO_NOT_TAKEN");
      return undefined;
    } finally {
      // Cleared after a failure too, since takePicture ignores taps while it is set.
      coming.current = undefined;
    }
  }

  async function takePicture(): Promise<void> {
    // One photo at a time, and only from a camera that is ready; other taps are dropped without a
    // word.
    if (!camera || !place.current || phase !== "ready" || coming.current) return;
    const refuse = refusal();
    if (refuse) return refuse();
    // A new number is a new key, so React puts in a new element and the frame shows afresh for
    // each photo.
    setFrames(frames + 1);
    // The photo is asked for in the shape of the screen it was framed in: 390 by 780 pixels give
    // 0.5.
    const { clientWidth, clientHeight } = place.current;
    coming.current = makePhoto(camera, clientWidth / clientHeight);
    const photo = await coming.current;
    if (!photo) return;
    if (image) onAdd(photo);
    else callback({ photos: [photo] });
  }

  /** The picker may hide the app, and a person who cancels it has done with the camera too. */
  async function browse(): Promise<void> {
    studio.rest();
    const photos = await browseMultipleImages();
    callback(photos && { photos });
  }

  const hint = videoOnly ? "HOLD_VIDEO" : "HOLD_VIDEO_TAP_PHOTO";

  async function sendStack(): Promise<void> {
    // A photo that is still being made goes along. `added` is the list of the render that was
    // tapped, so that photo isn't in it yet and is put at its end: two added and one coming make
    // three.
    const last = await coming.current;
    callback({ photos: last ? [...added, last] : added });
  }

  return (
    <div ref={place} data-theme="dark" className={styles.camera} data-testid="cameraUI">
      <h1 className="unseen">{translateText("CAMERA_OPTION")}</h1>
      <Finder studio={studio} canZoom />
      {frames > 0 && (
        <i key={frames} className={styles.frame} style={{ "--frame-time": `${FRAME_MS}ms` }} />
      )}
      <header className={styles.header} inert={isRecording} data-away={isRecording || undefined}>
        <IconButton name="Cross-01" label={translateText("CLOSE")} onClick={leave} />
        <span className="grow" />
        <FlashButton flash={flash} />
        {stack.length > 0 && <FlipButton studio={studio} />}
      </header>
      {isRecording && (
        <time role="timer" className={styles.timer}>
          {minutesAndSeconds(seconds)}
        </time>
      )}
      <footer className={styles.bar}>
        <div>
          {!isRecording && !image && (
            <IconButton
              name="Multiple-Images-01"
              size={28}
              label={translateText("CHOOSE_PHOTOS")}
              onClick={() => inBackground("Choosing photos", browse())}
            />
          )}
          {stack.length > 0 && <ImageStack photos={stack} onPress={sendStack} />}
        </div>
        <Shutter
          isRecording={isRecording}
          onTap={() => inBackground("Taking a photo", takePicture())}
          onHold={() =>
            image ? notice("CANNOT_RECORD_VIDEO_ONCE_PICTURE_TAKEN") : studio.record()
          }
          onRelease={() => inBackground("Finishing a video", studio.finish())}
        />
        <div className={styles.end}>
          {stack.length > 0 ? (
            <IconButton
              name="Send-01"
              label={translateText("SEND_PHOTOS")}
              className={styles.send}
              data-testid="chatImageModal_View_12"
              onClick={sendStack}
            />
          ) : (
            !isRecording && <FlipButton studio={studio} />
          )}
        </div>
        <p>{!isRecording && translateText(hint)}</p>
      </footer>
    </div>
  );
}

/** Takes photos or a video for a chat. It sends nothing. */
export function ChatCamera(props: CameraProps) {
  // Kept here and not in Camera, which isn't drawn while there is no studio: the photos outlast
  // it, and onGone can still hand them over.
  const [added, setAdded] = useState<readonly Photo[]>([]);
  const opening = { side: globalState.lastInAppCameraPhase, shortSide: SHORT_SIDE };
  const studio = useStudio(opening, {
    onClip: (clip) => props.callback({ clip }),
    // If the camera goes, the photos added so far are handed back, but only where several were
    // wanted; otherwise the answer is empty.
    onGone: () => props.callback(props.image && { photos: added }),
  });
  // Adds to the latest list, and not to that of the render in which the photo was begun.
  const onAdd = (photo: Photo) => setAdded((photos) => [...photos, photo]);
  return studio && <Camera {...props} studio={studio} added={added} onAdd={onAdd} />;
}
