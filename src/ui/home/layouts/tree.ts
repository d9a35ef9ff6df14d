/** Turns a server's layout into the nodes that are drawn. */
import type { CSSProperties } from "react";
import { enumeration, isMemberOf, type ValueOf } from "@/wire/enumeration";
import { isRecord } from "@/wire/json";
import { resolveBindings, type SlotContext } from "./bindings";
import { toCss } from "./style";
import { applyTheme, type SlotTheme } from "./theme";

const ENodeType = enumeration(
  "row",
  "column",
  "spacer",
  "text",
  "richText",
  "image",
  "badge",
  "iconButton",
  "button",
);
export type NodeType = ValueOf<typeof ENodeType>;

/** A node that is to be drawn, with theme and bindings filled in. */
export interface ResolvedNode {
  type: NodeType;
  props: Record<string, unknown>;
  spans: Record<string, unknown>[];
  /**
   * Themed but not bound: a binding in a style isn't filled in.
   */
  style: CSSProperties;
  /**
   * Bound but not themed, and still unchecked; `runAction` decides at the press whether it may
   * run.
   */
  action: unknown;
  children: ResolvedNode[];
}

/**
 * The root has depth 0, so 13 levels can be drawn.
 */
const DEEPEST_NODE = 12;
/** Far more than a banner needs, and few enough to draw within a frame. */
export const MOST_NODES = 300;

export function resolveTree(
  root: unknown,
  context: SlotContext,
  theme: SlotTheme,
): ResolvedNode | undefined {
  // Shared by all calls of `resolve` for this tree, so the limit holds for the whole tree and not
  // per branch.
  let room = MOST_NODES;

  function resolve(node: unknown, depth: number): ResolvedNode[] {
    if (!isRecord(node) || depth > DEEPEST_NODE || room <= 0) return [];
    const { type, children } = node;
    // Checked before any room is taken, so hidden nodes cost nothing. The text "false" counts as
    // true, while an unknown binding gives `undefined` and hides the node.
    if ("visibleIf" in node && !resolveBindings(node.visibleIf, context)) return [];
    if (!isMemberOf(ENodeType, type)) return [];
    room--;

    // Theme first, then bindings: a bound value that looks like "$colors.black" stays plain text.
    const resolved = resolveBindings(applyTheme(node.props, theme), context);
    const props = isRecord(resolved) ? resolved : {};
    // Spans share the room with nodes. They are counted before those that aren't records are
    // filtered out, so these use up room too.
    const spans = Array.isArray(props.spans) ? props.spans.slice(0, room) : [];
    room -= spans.length;
    const isBox = (type === "row" || type === "column") && Array.isArray(children);
    return [
      {
        type,
        props,
        spans: spans.filter(isRecord),
        style: toCss(applyTheme(node.style, theme)),
        action: resolveBindings(node.action, context),
        children: isBox ? children.flatMap((child) => resolve(child, depth + 1)) : [],
      },
    ];
  }

  // `resolve` returns a list so that skipped children vanish in `flatMap`; a skipped root gives
  // `undefined`.
  return resolve(root, 0)[0];
}
