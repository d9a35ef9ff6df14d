import { useEffect, useLayoutEffect, useState } from "react";
import { isAppLocked } from "@/core/appLock";
import { useStore } from "@/core/createStore";
import { globalState } from "@/core/globalState";
import { navigationEmit } from "@/core/navigation";
import { isCallInFront } from "@/core/state/calls";
import { type BackSource, device } from "@/device";
import { createBackHandlers } from "@/device/shared/backHandlers";
import { dismissTopLayer } from "@/ui/kit/layers/layerStack";
import type { BackHandlers } from "../views/placeContext";
import { isAtHome, rootStack, startNavigator } from "./navigator";
import type { Route, Stack } from "./navState";
import { StackScreen } from "./StackScreen";
import { onceSlidIn, SLIDE_MS } from "./slide";
import styles from "./stack.module.css";

function pressBack(screenHandlers: BackHandlers, source: BackSource): boolean {
  if (dismissTopLayer() || isAppLocked() || screenHandlers.press(source)) return true;
  // A call that fills the window answers for itself.
  if (isCallInFront()) return false;
  // One Escape too many is no wish to close the app.
  if (source === "escape" && isAtHome()) return false;
  navigationEmit({ type: "goBackFromHardwareBackButton" });
  return true;
}

/**
 * The screen that a step back has taken away, while it slides out. One that gives way to a new
 * screen goes at once, so that its clean-up can't undo what the new one has set up.
 */
function useLeavingRoute(stack: Stack): Route | undefined {
  const [shown, setShown] = useState<{ stack: Stack; leaving?: Route }>({ stack });
  if (shown.stack !== stack) {
    const isStepBack = shown.stack.slice(0, -1).some(({ id }) => id === stack.at(-1)?.id);
    setShown({ stack, leaving: isStepBack ? shown.stack.at(-1) : undefined });
  }
  useEffect(() => {
    if (!shown.leaving) return;
    const timer = setTimeout(() => setShown({ stack: shown.stack }), SLIDE_MS);
    return () => clearTimeout(timer);
  }, [shown]);
  return shown.leaving;
}

/** The root stack. Screens below the front one stay mounted, hidden and inert. */
export function AppNavigation() {
  const stack = useStore(rootStack);
  const leaving = useLeavingRoute(stack);
  const [backHandlers] = useState(createBackHandlers);

  // A layout effect, since the first screen asks for the second in an effect of its own.
  useLayoutEffect(startNavigator, []);
  useEffect(
    () => device.backKey.addHandler((source) => pressBack(backHandlers, source)),
    [backHandlers],
  );
  // Measuring lays the page out, which a screen that slides in has no time for.
  useEffect(() =>
    onceSlidIn(() => {
      globalState.defaultInsets = device.display.getInsets();
    }),
  );

  return (
    <main className={styles.stack} data-leaving={leaving && true}>
      {(leaving ? [...stack, leaving] : stack).map((route, index) => (
        <StackScreen
          key={route.id}
          route={route}
          position={route === leaving ? "leaving" : index === stack.length - 1 ? "front" : "below"}
          isFirst={index === 0}
          backHandlers={backHandlers}
        />
      ))}
    </main>
  );
}
