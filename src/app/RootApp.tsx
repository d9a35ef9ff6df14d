import { type ReactNode, useSyncExternalStore } from "react";
import { Provider } from "react-redux";
import { appStore } from "@/core/store";
import { createWatched } from "@/device/shared/listeners";
import { AppWindow } from "@/ui/kit/layers/AppWindow";
import { Shell } from "@/ui/shell/Shell";

/** The locks and the banner, which come with the engines. */
export const lateOverlays = createWatched<ReactNode>(null);

export function RootApp() {
  const overlays = useSyncExternalStore(lateOverlays.onChange, lateOverlays.current);
  return (
    <Provider store={appStore}>
      <AppWindow>
        <Shell />
        {overlays}
      </AppWindow>
    </Provider>
  );
}
