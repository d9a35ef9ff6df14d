import type { ReactNode } from "react";
import { Provider } from "react-redux";
import { createStore, useStore } from "@/core/createStore";
import { appStore } from "@/core/store";
import { AppWindow } from "@/ui/kit/layers/AppWindow";
import { Shell } from "@/ui/shell/Shell";

/** The locks and the banner, which come with the engines. */
export const lateOverlays = createStore<ReactNode>(null);

export function RootApp() {
  const overlays = useStore(lateOverlays);
  return (
    <Provider store={appStore}>
      <AppWindow>
        <Shell />
        {overlays}
      </AppWindow>
    </Provider>
  );
}
