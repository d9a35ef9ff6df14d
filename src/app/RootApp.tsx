import type { ReactNode } from "react";
import { Provider } from "react-redux";
import { createStore, useStore } from "@/core/createStore";
import { appStore } from "@/core/store";
import { AppWindow } from "@/ui/kit/layers/AppWindow";
import { Shell } from "@/ui/shell/Shell";

/** The PIN lock, which comes ahead of the engines. */
export const lockOverlay = createStore<ReactNode>(null);
/** The other locks and the banner, which come with them. */
export const lateOverlays = createStore<ReactNode>(null);

export function RootApp() {
  const lock = useStore(lockOverlay);
  const overlays = useStore(lateOverlays);
  return (
    <Provider store={appStore}>
      <AppWindow>
        <Shell />
        {lock}
        {overlays}
      </AppWindow>
    </Provider>
  );
}
