import { type RefObject, useEffect, useState } from "react";
import { areScreensClear, areScreensInSight, followSight } from "@/core/chats/chatInSight";
import { allOf } from "@/core/events";
import { subscribeToLayers, topLayerElement } from "@/ui/kit/layers/layerStack";

/**
 * Whether a person sees the viewer's element now. Whoever watches a long video touches nothing, so from then on only a
 * cover ends it.
 */
export function useIsWatched(element: RefObject<Element | null>): boolean {
  const [isWatched, setWatched] = useState(false);
  useEffect(() => {
    function look(): void {
      const top = topLayerElement();
      // A viewer that fades out is no layer any more.
      const isOnTop = !top || top.contains(element.current);
      setWatched((was) => isOnTop && (was ? areScreensClear() : areScreensInSight()));
    }
    look();
    return allOf(followSight(look), subscribeToLayers(look));
  }, [element]);
  return isWatched;
}
