import { memo, type RefObject, useEffect, useLayoutEffect, useMemo, useRef } from "react";
import type { RouteName } from "@/core/navigation";
import { classNames } from "@/ui/kit/classNames";
import { useDrag } from "@/ui/kit/gestures/useDrag";
import { hasLostFocus } from "@/ui/kit/layers/focus";
import { subscribeToLayers, topLayerElement } from "@/ui/kit/layers/layerStack";
import { tables } from "../tables";
import { LoadedView } from "../views/LoadedView";
import { OnItsWay } from "../views/OnItsWay";
import { type BackHandlers, type Place, PlaceContext, useStanding } from "../views/placeContext";
import { useDrawnCalmly } from "../views/useDrawnCalmly";
import { leaveRoute } from "./navigator";
import type { Route } from "./navState";
import { AWAITED_MS } from "./slide";
import styles from "./stack.module.css";

/** A swipe goes back when it has covered this share of the width, or was a flick. */
const BACK_SHARE = 0.35;
const FLICK_PIXELS_PER_MS = 0.5;

/**
 * The styles take a screen behind the front one out of reach. `inert` would have every element in it styled anew,
 * on the way there and back.
 */
const needsInert = () => !("contentVisibility" in document.documentElement.style);

interface EdgeProps {
  screen: RefObject<HTMLElement | null>;
  onBack(): void;
}

function SwipeEdge({ screen, onBack }: EdgeProps) {
  const startedAt = useRef(0);
  const below = useRef<Element>(null);
  // The screen may be taken away from under the finger.
  useEffect(() => () => below.current?.removeAttribute("data-uncovered"), []);
  const drag = useDrag({
    axis: "x",
    onStart() {
      startedAt.current = performance.now();
      screen.current?.toggleAttribute("data-dragging", true);
      below.current = screen.current?.previousElementSibling ?? null;
      below.current?.toggleAttribute("data-uncovered", true);
    },
    onMove: (distance) =>
      screen.current?.style.setProperty("translate", `${Math.max(distance, 0)}px`),
    onEnd(distance) {
      const speed = distance / (performance.now() - startedAt.current);
      const isFar = distance > (screen.current?.offsetWidth ?? 0) * BACK_SHARE;
      below.current?.removeAttribute("data-uncovered");
      screen.current?.removeAttribute("data-dragging");
      screen.current?.style.removeProperty("translate");
      if (isFar || speed > FLICK_PIXELS_PER_MS) onBack();
    },
  });
  return (
    <div
      {...drag}
      aria-hidden
      className={styles.edge}
      data-testid="swipeEdge"
      // Captured at once: the first move of a mouse may already have left so narrow a strip.
      onPointerDownCapture={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
    />
  );
}

/** Stands in a screen whose view has yet to come. The one below stays in sight meanwhile. */
function awaitView(element: HTMLElement | null): (() => void) | undefined {
  const screen = element?.closest("section");
  const below = screen?.previousElementSibling;
  // After an error the view is tried again on a screen that has already slid in.
  if (!screen || !below || screen.dataset.awaited) return;
  screen.dataset.awaited = "true";
  below.toggleAttribute("data-staying", true);
  const release = () => below.removeAttribute("data-staying");
  const timer = setTimeout(() => {
    // Whoever has gone back meanwhile never sees the screen.
    if (screen.dataset.position !== "leaving") release();
  }, AWAITED_MS);
  return () => {
    clearTimeout(timer);
    release();
  };
}

function RouteView<Name extends RouteName>({ name, params }: Pick<Route<Name>, "name" | "params">) {
  const row = tables.routes[name];
  const isDrawn = useDrawnCalmly();
  if (!row || !isDrawn) return null;
  const meanwhile = (
    <>
      <OnItsWay isDark={row.isDark} />
      <i ref={awaitView} hidden />
    </>
  );
  return <LoadedView view={row.view} props={{ params }} meanwhile={meanwhile} />;
}

/** Moving in the stack redraws only those parts of a screen that ask about their place. */
const StillRouteView = memo(RouteView);

interface StackScreenProps {
  route: Route;
  position: "front" | "below" | "leaving";
  isFirst: boolean;
  backHandlers: BackHandlers;
}

export function StackScreen({ route, position, isFirst, backHandlers }: StackScreenProps) {
  const { id, name, params } = route;
  const element = useRef<HTMLElement>(null);
  const lastFocused = useRef<HTMLElement>(null);
  const isFocused = position === "front";
  const options = tables.routes[name];

  const standing = useStanding(isFocused, position === "leaving");
  const place = useMemo<Place>(() => {
    const leave = isFirst ? undefined : () => leaveRoute(id);
    return { ...standing, kind: "screen", routeId: id, leave, backHandlers };
  }, [id, isFirst, standing, backHandlers]);

  useLayoutEffect(() => {
    if (!isFocused || element.current?.contains(document.activeElement)) return;
    // Back to the control that led away, but never to a field: that would raise the keyboard.
    const control = lastFocused.current?.matches(":read-write") ? null : lastFocused.current;
    (control?.isConnected ? control : element.current)?.focus({ preventScroll: true });
  }, [isFocused]);

  useEffect(() => {
    if (!isFocused) return;
    // What comes up under a layer, such as the spinner, can't take the focus until that has gone.
    const takeOver = () => {
      if (!topLayerElement() && hasLostFocus()) element.current?.focus({ preventScroll: true });
    };
    return subscribeToLayers(() => setTimeout(takeOver));
  }, [isFocused]);

  return (
    <section
      ref={element}
      tabIndex={-1}
      inert={!isFocused && needsInert()}
      aria-hidden={!isFocused || undefined}
      data-route={name}
      data-position={position}
      data-aside={position === "below" || undefined}
      className={classNames(styles.screen, options?.fromLeft && styles.fromLeft)}
      onFocus={({ target }) => {
        lastFocused.current = target;
      }}
    >
      <PlaceContext value={place}>
        {!route.isBlank && <StillRouteView name={name} params={params} />}
      </PlaceContext>
      {!isFirst && !options?.noSwipe && (
        <SwipeEdge screen={element} onBack={() => backHandlers.press() || leaveRoute(id)} />
      )}
    </section>
  );
}
