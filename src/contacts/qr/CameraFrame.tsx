import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import styles from "./camera.module.css";

interface CameraFrameProps {
  /** What to scan. Without it there is nothing more to scan, and so no window either. */
  title?: string | undefined;
  state: "scanning" | "strange" | "taken" | "off";
  /** Without `onClose` the frame shows no way out. */
  onClose?: (() => void) | undefined;
  /** The camera's picture, which fills the screen. */
  scanner: ReactNode;
  "data-testid": string;
  /** Under the window in which the code is to be. */
  children: ReactNode;
}

/** What stands over the camera while it looks for a code. */
export function CameraFrame(props: CameraFrameProps) {
  const { title, state, onClose, scanner, children } = props;
  return (
    <div data-theme="dark" className={styles.camera} data-testid={props["data-testid"]}>
      {scanner}
      <header>
        {onClose ? (
          <IconButton name="Cross-01" label={translateText("CLOSE")} onClick={onClose} />
        ) : (
          <span />
        )}
        {title && <h1>{title}</h1>}
      </header>
      {title && (
        <div className={styles.window} data-state={state}>
          <i />
        </div>
      )}
      <footer>{children}</footer>
    </div>
  );
}
