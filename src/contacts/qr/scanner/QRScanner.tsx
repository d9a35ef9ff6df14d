import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from "react";
import { isAppLocked } from "@/core/appLock";
import { allOf } from "@/core/events";
import { watchSight } from "@/core/sight";
import { callState } from "@/core/state/calls";
import { device } from "@/device";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { type ScanEvents, startScanning } from "./scan";
import styles from "./scanner.module.css";

const followApp = (listener: () => void) =>
  allOf(watchSight(listener), callState.subscribe(listener));

/** A call may want the camera for itself, and nobody aims at a code behind it. */
const isInSight = () =>
  device.appState.current() === "active" && !isAppLocked() && !callState.get().isCallLayerVisible;

interface ScannerProps extends Pick<ScanEvents, "onScanned" | "onNothing" | "onError"> {
  /** The camera is on while this holds and the app is in front, with no call over it. */
  isActive: boolean;
}

/** The live picture of the camera, as large as whatever it stands in. Reports the codes in sight. */
export function QRScanner({ isActive, onScanned, onNothing, onError }: ScannerProps) {
  const isOn = useSyncExternalStore(followApp, isInSight) && isActive;
  const place = useRef<HTMLDivElement>(null);
  const [isMirrored, setMirrored] = useState<boolean>();
  const tellScanned = useEffectEvent(onScanned);
  const tellNothing = useEffectEvent(() => onNothing?.());
  const tellError = useEffectEvent(onError);

  useEffect(() => {
    if (!isOn || !place.current) return;
    const stop = startScanning(place.current, {
      onReady: ({ facesPerson }) => setMirrored(facesPerson),
      onScanned: (text) => tellScanned(text),
      onNothing: () => tellNothing(),
      onError: (error) => tellError(error),
    });
    return () => {
      stop();
      setMirrored(undefined);
    };
  }, [isOn]);

  return (
    <div className={styles.scanner} data-mirrored={isMirrored}>
      <div ref={place} data-testid="scannerView" />
      {isOn && isMirrored === undefined && <ActivityIndicator size={40} />}
    </div>
  );
}
