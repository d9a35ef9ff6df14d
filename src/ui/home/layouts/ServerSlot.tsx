/*
 * Draws the layout that the server has placed in a slot and reports what happens to it.
 * `ServerSlot` picks the layout, or none while concealing, and `Layout` resolves its tree against
 * theme and bindings before `NodeRenderer` draws the nodes. A press comes back through `run`,
 * which hands the action over together with callbacks that already carry the layout's id. Presses
 * and reports both go through `homeDeeds.tell`.
 */
import { Component, type ReactNode, useEffect, useMemo } from "react";
import { currentUserNumber } from "@/core/account";
import { useIsConcealing } from "@/core/appLock";
import {
  dismissLayout,
  type LayoutSlot,
  type ServerLayout,
  useServerLayout,
} from "@/core/server/serverLayouts";
import { homeDeeds } from "../homeDeeds";
import type { SlotActionCallbacks } from "./actions";
import type { SlotContext } from "./bindings";
import styles from "./layouts.module.css";
import { NodeRenderer } from "./NodeRenderer";
import type { BannerEvent } from "./reports";
import { buildTheme } from "./theme";
import { resolveTree } from "./tree";

interface HostProps {
  /** What bindings can read besides `user` and `theme`. */
  context?: SlotContext;
  onEvent?: SlotActionCallbacks["emit"];
}

const track = (id: string, event: BannerEvent, action?: string) =>
  homeDeeds.tell("Reporting a layout", (deeds) => deeds.trackBannerEvent(id, event, action));

/**
 * Catches only what fails while drawing, and then leaves the slot empty; React doesn't route
 * errors from event handlers here. `hasFailed` is never reset, so the `key` below gives a layout
 * with another id a fresh boundary.
 */
class SlotErrorBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render(): ReactNode {
    return this.state.hasFailed ? null : this.props.children;
  }
}

function Layout({ layout, context, onEvent }: HostProps & { layout: ServerLayout }) {
  const { id } = layout;
  // `context` is compared by identity: a host that passes a new object on each render has the
  // whole tree resolved each time.
  const tree = useMemo(() => {
    const theme = buildTheme(layout.tokens);
    const { name, isDark } = theme;
    // The order decides who wins: `context` can replace `user`, but nothing replaces `theme`.
    const offered = { user: { number: currentUserNumber() }, ...context, theme: { name, isDark } };
    return resolveTree(layout.root, offered, theme);
  }, [layout, context]);
  if (!tree) return null;

  const callbacks: SlotActionCallbacks = {
    emit: onEvent,
    track: (event, action) => track(id, event, action),
    dismiss(days) {
      track(id, "dismiss");
      dismissLayout(id, days);
    },
  };
  const run = (action: unknown) =>
    homeDeeds.tell("A layout's action", (deeds) => deeds.pressAction(action, callbacks));
  return (
    <div className={styles.slot} data-testid={`slot_${layout.slot}`}>
      <NodeRenderer node={tree} run={run} />
    </div>
  );
}

/** Draws what the server has placed here. Its actions act for the real account, so not while concealing. */
export function ServerSlot({ slot, ...host }: HostProps & { slot: LayoutSlot }) {
  const placed = useServerLayout(slot);
  const layout = useIsConcealing() ? null : placed;
  const id = layout?.id ?? "";
  // Depends on the id alone, so a new render reports nothing. After concealing, the id returns and
  // the effect runs again; `trackBannerEvent` then drops the repeat.
  useEffect(() => {
    if (id) track(id, "shown");
  }, [id]);
  if (!layout) return null;
  return (
    <SlotErrorBoundary key={id}>
      <Layout layout={layout} {...host} />
    </SlotErrorBoundary>
  );
}
