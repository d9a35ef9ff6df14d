import { useRef, useState } from "react";
import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { inBackground, logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { verifyFriendsSharedKey } from "@/messaging/keys/verification";
import { explainCamera } from "@/services/device/permissions";
import { getURLData } from "@/services/links/invitations";
import { isOwnInvitation } from "@/services/links/ownLinks";
import { reading } from "@/services/pickers/choose";
import { browseImages } from "@/services/pickers/photos";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useIsFocused, useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { CameraFrame } from "./CameraFrame";
import styles from "./camera.module.css";
import { QRScanner } from "./scanner/QRScanner";
import { readPhotoCode } from "./scanner/reader";

export type Verdict = "ok" | "error";

declare module "@/core/navigation" {
  interface RouteParams {
    /** With a person's number it checks the key shared with them, and reads no invitations. */
    QrCamera: { otherUserNumber: string; onVerifySuccess(verdict: Verdict): void } | undefined;
  }
}

/** Small codes in a large photo stay readable. */
const PHOTO_SIDE = 2400;

/**
 * A hand trembles: a code that pictures lack for less than this is still in sight. A slow phone may take as long for
 * one picture.
 */
const OUT_OF_SIGHT_MS = 3000;

type State = "scanning" | "strange" | "taken" | "off";

async function verdictOn(text: string, userNumber: string): Promise<Verdict> {
  try {
    await verifyFriendsSharedKey(userNumber, text);
    return "ok";
  } catch (error) {
    logFailure("Verifying a key", error);
    return "error";
  }
}

/** Empty for a photo without a code; nothing if none was chosen or readable. */
async function textInPhoto(): Promise<string | undefined> {
  const photo = await browseImages({ longestSide: PHOTO_SIDE });
  return photo && reading("photo", () => readPhotoCode(photo.file));
}

/** One code is taken at a time. */
function useTaking() {
  const [state, setState] = useState<State>("scanning");
  // The next picture may come before the state is drawn.
  const isTaken = useRef(false);
  const last = useRef({ text: "", goneSince: Number.POSITIVE_INFINITY, isDeclined: false });

  function resume(isDeclined = false): void {
    isTaken.current = false;
    last.current = { ...last.current, goneSince: Number.POSITIVE_INFINITY, isDeclined };
    setState("scanning");
  }
  useLocalEvent(EListners.resumePreview, ({ addingContact, isDeclined }) => {
    // The code of a person who is being added is still in front of the camera. One that was refused would only be refused again.
    if (!addingContact && state !== "off") resume(isDeclined);
  });

  /** A person who has just been declined isn't offered again at once. */
  function isPassedOver(text: string): boolean {
    const { current } = last;
    const isStillThere =
      current.isDeclined &&
      text === current.text &&
      performance.now() - current.goneSince < OUT_OF_SIGHT_MS;
    if (isStillThere) current.goneSince = Number.POSITIVE_INFINITY;
    return isStillThere;
  }

  function noteNothing(): void {
    last.current.goneSince = Math.min(last.current.goneSince, performance.now());
  }

  function take(text: string): void {
    isTaken.current = true;
    last.current = { text, goneSince: Number.POSITIVE_INFINITY, isDeclined: false };
    setState("taken");
    device.vibration.smallVibrate("keyTap");
  }

  return { state, setState, isTaken, isPassedOver, noteNothing, take, resume };
}

interface ControlsProps {
  state: State;
  isVerifying: boolean;
  onResume: () => void;
  onPhoto: () => void;
}

function Controls({ state, isVerifying, onResume, onPhoto }: ControlsProps) {
  return (
    <>
      <p role="status">
        {state === "scanning" && translateText("SCANNING")}
        {state === "strange" && translateText("NOT_A_YARVO_CODE")}
      </p>
      {state === "taken" && !isVerifying && (
        <AppButton variant="soft" compact className={styles.again} onClick={onResume}>
          {translateText("SCAN_AGAIN")}
        </AppButton>
      )}
      {state === "off" && (
        <AppButton compact onClick={onResume}>
          {translateText("TURN_ON_CAMERA")}
        </AppButton>
      )}
      {!isVerifying && (
        <AppButton variant="soft" compact iconName="Multiple-Images-01" onClick={onPhoto}>
          {translateText("SCAN_QR_FROM_PHOTO")}
        </AppButton>
      )}
    </>
  );
}

/** Reads an invitation, or another phone's code of the shared key. */
export function QRCamera({ params }: ScreenProps<"QrCamera">) {
  const isFocused = useIsFocused();
  const leave = useLeave();
  const { state, setState, isTaken, isPassedOver, noteNothing, take, resume } = useTaking();

  function follow(link: string): Promise<void> {
    take(link);
    return getURLData(link, true);
  }

  async function verify(text: string): Promise<void> {
    if (!params) return;
    take(text);
    const verdict = await verdictOn(text, params.otherUserNumber);
    leave?.();
    params.onVerifySuccess(verdict);
  }

  function onScanned(text: string): void {
    if (isTaken.current || isPassedOver(text)) return;
    if (params) inBackground("Verifying a key", verify(text));
    else if (isOwnInvitation(text)) inBackground("Following a code", follow(text));
    else setState("strange");
  }

  async function readPhoto(): Promise<void> {
    // The camera waits while a photo is chosen.
    isTaken.current = true;
    const text = await textInPhoto();
    if (text && isOwnInvitation(text)) return follow(text);
    // A camera that was refused would only be refused again.
    if (state !== "off") resume();
    if (text !== undefined) {
      alertService.show(translateText(text ? "NOT_A_YARVO_CODE" : "INVALID_QR"));
    }
  }

  function onError(error: unknown): void {
    setState("off");
    explainCamera(error);
  }

  return (
    <CameraFrame
      title={translateText("SCAN_A_YARVO_QR_CODE")}
      state={state}
      onClose={leave}
      data-testid="qrCamera"
      scanner={
        <QRScanner
          isActive={isFocused && state !== "off"}
          onScanned={onScanned}
          onNothing={noteNothing}
          onError={onError}
        />
      }
    >
      <Controls
        state={state}
        isVerifying={params !== undefined}
        onResume={() => resume()}
        onPhoto={() => inBackground("Reading a photo", readPhoto())}
      />
    </CameraFrame>
  );
}
