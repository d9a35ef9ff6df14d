/*
 * Draws one modal slot, as a bottom sheet or a cover, according to its container. The loaded
 * view's heading travels up through `onName` to label the layer, while `PlaceContext` tells the
 * view how it can leave and gives it the back handlers. The back button, a return from the
 * background and the view itself ask for the modal to be dismissed; the slot is forgotten later,
 * when the layer reports that it has closed.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import type { SlotName } from "@/core/modals";
import { callState } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { createBackHandlers } from "@/device/shared/backHandlers";
import { Cover } from "@/ui/kit/layers/Cover";
import { takeLostFocus } from "@/ui/kit/layers/focus";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import { Sheet } from "@/ui/kit/layers/Sheet";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { CoverUnderCall } from "../overlays/CoverUnderCall";
import { useIsCallMinimised } from "../overlays/useIsCallMinimised";
import { tables } from "../tables";
import { LoadedView } from "../views/LoadedView";
import { ComingCard, ComingSign, OnItsWay } from "../views/OnItsWay";
import { type Place, PlaceContext, useStanding } from "../views/placeContext";
import { closeAllModals, dismissModal, forgetModal } from "./modalHost";
import { containerOf, priorityOf, type Slot } from "./modalState";

type OnName = (name: string) => void;

/** A modal is announced by its first heading. One without is by whom it is about, or by what it says first. */
function NameFromHeading({ onName }: { onName: OnName }) {
  const marker = useRef<HTMLElement>(null);
  // Without a dependency list this runs after each render of the marker: the old observer is
  // dropped and the name is read anew. The hidden marker is there to find the element that holds
  // the content.
  useLayoutEffect(() => {
    const content = marker.current?.parentElement;
    if (!content) return;
    function read(): void {
      const name = content?.querySelector("h1, h2") ?? content?.querySelector("b, p");
      // A heading that is still empty keeps the observer waiting. The first text found is reported
      // and ends the watch.
      if (!name?.textContent) return;
      onName(name.textContent);
      observer.disconnect();
    }
    // A camera, for one, draws nothing before it is being opened.
    const observer = new MutationObserver(read);
    observer.observe(content, { childList: true, subtree: true });
    read();
    return () => observer.disconnect();
  });
  return <span hidden ref={marker} />;
}

function ModalView<Name extends SlotName>({ slot, onName }: { slot: Slot<Name>; onName: OnName }) {
  // A modal that is shown again at once has taken the place of what had the focus.
  useEffect(() => takeLostFocus(topLayerElement() ?? null), []);
  const { sheet, clear } = containerOf(slot);
  // The sheet is asked about first, so a container that is both `sheet` and `clear` gets the sign
  // for a sheet.
  const Meanwhile = sheet ? ComingSign : clear ? ComingCard : OnItsWay;
  return (
    <LoadedView view={tables.modals[slot.name].view} props={slot.props} meanwhile={<Meanwhile />}>
      <NameFromHeading onName={onName} />
    </LoadedView>
  );
}

function useReturnFromBackground(onReturn: () => void): void {
  const wasAway = useRef(false);
  useLocalEvent(EListners.appStateListner, (state) => {
    // Fires when "active" directly follows "background". The "active" of an app that was never
    // away does nothing.
    if (state === "active" && wasAway.current) onReturn();
    wasAway.current = state === "background";
  });
}

/** What the modal's content knows of it, and what the back button does. */
function useModalPlace(slot: Slot): { place: Place; goBack(): void } {
  const { sheet, insistent, closesAlone, overLock } = containerOf(slot);
  // Made once for each wrapper, so the handlers that the view adds outlast its renders.
  const [backHandlers] = useState(createBackHandlers);
  const standing = useStanding(slot.isOpen, !slot.isOpen);
  // A new object at each render would draw everything that reads the context again.
  const place = useMemo<Place>(
    () => ({
      ...standing,
      kind: sheet ? "sheet" : "cover",
      leave: insistent ? undefined : () => dismissModal(slot),
      backHandlers,
      isOverLock: overLock,
    }),
    [slot, standing, sheet, insistent, backHandlers, overLock],
  );

  function goBack(): void {
    // The view's own handlers come first: if one of them takes the press, the modal stays.
    if (insistent || backHandlers.press()) return;
    // A sheet goes by itself. A cover takes the other modals with it, unless `closesAlone` is set.
    if (!sheet && !closesAlone) closeAllModals();
    if (sheet || tables.modals[slot.name].close) dismissModal(slot);
  }
  return { place, goBack };
}

export function ModalWrapperComponent({ slot }: { slot: Slot }) {
  const { name, isOpen } = slot;
  const container = containerOf(slot);
  const { sheet } = container;
  const [label, setLabel] = useState("Yarvo");
  const { place, goBack } = useModalPlace(slot);
  const isCallMinimised = useIsCallMinimised();
  // A minimised call leaves the window free, so it doesn't count. While this holds, the layer's
  // priority is 0 instead of the slot's own.
  const yields =
    useStore(callState, (call) => call.isCallLayerVisible) &&
    !isCallMinimised &&
    container.yieldToActiveCall;
  useReturnFromBackground(() => isOpen && container.hideOnBackground && dismissModal(slot));

  // A modal that is shown and hidden within one turn was never on screen, and has no leaving to
  // report.
  const wasDrawn = useRef(false);
  useEffect(() => {
    // Once the modal has been open the mark stays set, and forgetting is left to `onClosed`.
    // Forgetting on `isOpen` alone would remove the slot before it has slid out.
    wasDrawn.current ||= isOpen;
    if (!wasDrawn.current) forgetModal(name);
  }, [isOpen, name]);

  // Shared by the sheet and the cover. A new `turn` mounts the view afresh, with new state, while
  // the layer around it stays.
  const layer = {
    open: isOpen,
    label,
    rank: container.overLock ? "overLock" : "modal",
    priority: yields ? 0 : priorityOf(slot),
    onClose: goBack,
    onClosed: () => forgetModal(name),
    "data-testid": `modal_${name}`,
    children: (
      <PlaceContext value={place}>
        <ModalView key={slot.turn} slot={slot} onName={setLabel} />
      </PlaceContext>
    ),
  } as const;

  // With `sheet: 0.92` and `fixed`, both the least height and the height are 0.92. Without
  // `fixed`, the height is left undefined and 0.92 is just the minimum.
  if (sheet) {
    return (
      <Sheet
        {...layer}
        minHeight={sheet}
        height={container.fixed && sheet}
        frosted={container.frosted}
        doneText={container.doneText && translateText(container.doneText)}
        hideCloseButton={container.hideCloseButton}
        hideHandle={container.hideHandle}
      />
    );
  }
  // What only slides in and has no ground of its own is smaller than the window.
  const ModalCover = container.fade || !container.clear ? CoverUnderCall : Cover;
  return (
    <ModalCover
      {...layer}
      animation={container.fade ? "fade" : "slide"}
      transparent={container.clear}
      wide={container.wide}
    />
  );
}
