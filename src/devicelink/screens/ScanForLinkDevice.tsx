/*
 * Runs the phone's side of a link with the camera. A code moves the screen from scanning to
 * linking and goes to linkDevice; from there the outcome comes back through events, as a failure
 * that leads to another scan or as a full bar that ends in the chats. One state value decides
 * whether the camera runs, whether the screen can be closed and what is shown below it.
 */
import { useCallback, useState } from "react";
import { BehindPin } from "@/account/ownerHere/BehindPin";
import { CameraFrame } from "@/contacts/qr/CameraFrame";
import { QRScanner } from "@/contacts/qr/scanner/QRScanner";
import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { linkDevice } from "@/devicelink/phone";
import { explainCamera } from "@/services/device/permissions";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useIsFocused, useLeave } from "@/ui/shell/navigation/place";
import { LinkProgress } from "./LinkProgress";
import { linkFailureText } from "./linkFailureText";

/**
 * Selects the messages tab and also pops the screens that lie above it; LinkScanner does this once
 * the success alert is closed.
 */
function showChats(): void {
  emitLocalEvent(EListners.switchToMessagesTab);
  navigationEmit({ type: "poptotop" });
}

/** The phone reads the code of the device to be linked, and sends it the account. */
function LinkScanner() {
  const isFocused = useIsFocused();
  const leave = useLeave();
  // While linking, the frame gets no onClose, so the screen offers no way out halfway through. The
  // camera runs in "scanning" alone, and only with the screen in focus.
  const [state, setState] = useState<"scanning" | "linking" | "linked" | "failed" | "off">(
    "scanning",
  );
  const scan = () => setState("scanning");

  function onScanned(code: string): void {
    // Drops a code reported in another state, such as one that comes while a link is running.
    if (state !== "scanning") return;
    setState("linking");
    device.vibration.smallVibrate("keyTap");
    linkDevice(code);
  }
  useLocalEvent(EListners.syncFailed, ({ reason }) => {
    // A code that is still in sight would be read again behind the alert.
    setState("failed");
    alertService.show(linkFailureText(reason), { onClose: scan });
  });
  // Kept stable by useCallback, because LinkProgress starts its closing wait afresh when onFull
  // changes. Completion is taken from the full bar and not from the event, so the alert doesn't
  // cut the bar short.
  const onFull = useCallback(() => {
    setState("linked");
    alertService.show(translateText("SYNC_COMPLETED_TITLE"), { onClose: showChats });
  }, []);

  const isRead = state === "linking" || state === "linked";
  return (
    <CameraFrame
      title={isRead ? undefined : translateText("SCAN_A_YARVO_QR_CODE_TO_LINK_DEVICE")}
      state={state === "scanning" || state === "off" ? state : "taken"}
      onClose={state === "linking" ? undefined : leave}
      data-testid="linkCamera"
      scanner={
        <QRScanner
          isActive={isFocused && state === "scanning"}
          onScanned={onScanned}
          onError={(error) => {
            // The camera isn't tried again by itself; the button shown in this state calls scan.
            setState("off");
            explainCamera(error);
          }}
        />
      }
    >
      <p role="status">{state === "scanning" && translateText("SCANNING")}</p>
      {state === "off" && (
        <AppButton compact onClick={scan}>
          {translateText("TURN_ON_CAMERA")}
        </AppButton>
      )}
      {state === "linking" && <LinkProgress onFull={onFull} />}
    </CameraFrame>
  );
}

/** Whoever links a device has the whole account on it for good. */
export function ScanForLinkDevice() {
  return (
    <BehindPin>
      <LinkScanner />
    </BehindPin>
  );
}
