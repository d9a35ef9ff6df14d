// biome-ignore-all lint/suspicious/noArrayIndexKey: a layout's nodes have no identity but their place
import { type CSSProperties, type ReactNode, useId } from "react";
import { translateText } from "@/core/texts";
import { isKeyOf } from "@/core/theme/isKeyOf";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { DRAWINGS } from "@/ui/kit/icons/registry";
import { isRecord } from "@/wire/json";
import { textOf } from "./bindings";
import styles from "./layouts.module.css";
import { toCss } from "./style";
import type { NodeType, ResolvedNode } from "./tree";

/**
 * `run` is handed down unchanged through the whole tree, so nested nodes report their actions to
 * the same place.
 */
interface NodeProps {
  node: ResolvedNode;
  run: (action: unknown) => void;
}

const LONGEST_TEXT = 2000;
const ICON_SIZE = 22;
/**
 * Case counts, and the address has to start this way; for anything else no picture is drawn.
 */
const PICTURE_ADDRESS = /^(https?:\/\/|data:image\/)/;
/**
 * Resize modes as a layout writes them, with their CSS `object-fit` values: "stretch" becomes
 * "fill".
 */
const FITS = { contain: "contain", cover: "cover", stretch: "fill", center: "scale-down" } as const;

/**
 * Longer text is cut at 2000 UTF-16 units, for each span of a rich text separately.
 */
const wordsOf = (text: unknown) => textOf(text).slice(0, LONGEST_TEXT);

/** The box's button lies under the content, not around it, so that the content can have buttons too. */
function Box(props: NodeProps & { style?: CSSProperties; children: ReactNode }) {
  const { node, run } = props;
  // The button has no text of its own, so it takes its accessible name from the box's content
  // through this id.
  const id = useId();
  return (
    <div
      id={id}
      className={classNames(styles.node, styles[node.type])}
      style={{ ...node.style, ...props.style }}
    >
      {isRecord(node.action) && (
        <button
          type="button"
          aria-labelledby={id}
          className={styles.whole}
          onClick={() => run(node.action)}
        />
      )}
      {props.children}
    </div>
  );
}

/**
 * Draws its children through `NodeRenderer`, which may pick a stack again; that is how a tree of
 * any depth unfolds.
 */
function Stack({ node, run }: NodeProps) {
  return (
    <Box node={node} run={run}>
      {node.children.map((child, index) => (
        <NodeRenderer key={index} node={child} run={run} />
      ))}
    </Box>
  );
}

function Paragraph({ children, ...box }: NodeProps & { children: ReactNode }) {
  // Only a number limits the lines; with anything else the text runs on in full.
  const { lines } = box.node.props;
  return (
    <Box {...box}>
      <p style={{ WebkitLineClamp: typeof lines === "number" ? lines : undefined }}>{children}</p>
    </Box>
  );
}

/**
 * A span whose action is a record becomes a button that runs that action and not the node's own.
 * The rest stay plain text.
 */
function RichText({ node, run }: NodeProps) {
  return (
    <Paragraph node={node} run={run}>
      {node.spans.map(({ text, style, action }, index) =>
        isRecord(action) ? (
          <button key={index} type="button" style={toCss(style)} onClick={() => run(action)}>
            {wordsOf(text)}
          </button>
        ) : (
          <span key={index} style={toCss(style)}>
            {wordsOf(text)}
          </span>
        ),
      )}
    </Paragraph>
  );
}

function Picture({ node: { props, style } }: NodeProps) {
  const { uri, resizeMode } = props;
  if (typeof uri !== "string" || !PICTURE_ADDRESS.test(uri)) return null;
  // A missing or unknown mode falls back to "contain", which shows the whole picture.
  const objectFit = FITS[isKeyOf(FITS, resizeMode) ? resizeMode : "contain"];
  return (
    <img
      alt=""
      src={uri}
      referrerPolicy="no-referrer"
      className={styles.node}
      style={{ ...style, objectFit }}
    />
  );
}

/**
 * The colour is spread last, so when `toCss` yields one it wins over a colour in the node's style.
 */
function Button(props: NodeProps & { color: unknown; label?: string; children: ReactNode }) {
  const { node, run, color } = props;
  return (
    <button
      type="button"
      aria-label={props.label}
      disabled={Boolean(node.props.disabled)}
      className={classNames(styles.node, styles[node.type])}
      style={{ ...node.style, ...toCss({ color }) }}
      onClick={() => run(node.action)}
    >
      {props.children}
    </button>
  );
}

/** The app has one set of icons, so the set that a layout names makes no difference. */
function IconButton({ node, run }: NodeProps) {
  const { icon, size, color } = node.props;
  // Only an ending is dropped: "heart-outline" becomes "heart". A name that isn't among the
  // drawings then gets the question icon.
  const name = textOf(icon).replace(/-outline$/, "");
  // A dismissing button is announced with the translated word for closing; others have only their
  // icon's name to be announced by.
  const dismisses = isRecord(node.action) && node.action.type === "dismiss";
  return (
    <Button node={node} run={run} color={color} label={dismisses ? translateText("CLOSE") : name}>
      <Icon
        name={isKeyOf(DRAWINGS, name) ? name : "Question-01"}
        size={typeof size === "number" ? size : ICON_SIZE}
      />
    </Button>
  );
}

/**
 * The `Record` type makes the compiler ask for an entry here as soon as `NodeType` gains a member.
 */
const COMPONENT_REGISTRY: Record<NodeType, (props: NodeProps) => ReactNode> = {
  row: Stack,
  column: Stack,
  // Takes up room only: it has no children and no action, and its measures come from the props
  // instead of the node's style.
  spacer({ node }) {
    const { width, height, flex } = node.props;
    return <div className={styles.node} style={toCss({ width, height, flex })} />;
  },
  text: (props) => <Paragraph {...props}>{wordsOf(props.node.props.text)}</Paragraph>,
  richText: RichText,
  image: Picture,
  // `Box` spreads this style after the node's own, so the badge's text colour has the last word.
  badge: (props) => (
    <Box {...props} style={toCss({ color: props.node.props.textColor })}>
      {wordsOf(props.node.props.text)}
    </Box>
  ),
  iconButton: IconButton,
  button: (props) => (
    <Button {...props} color={props.node.props.textColor}>
      {wordsOf(props.node.props.title)}
    </Button>
  ),
};

/**
 * The type has to be a key of the registry, since React can't render an undefined component. Nodes
 * of the same type at the same place keep their component between renders, because the registry's
 * functions are created once.
 */
export function NodeRenderer(props: NodeProps) {
  const Drawer = COMPONENT_REGISTRY[props.node.type];
  return <Drawer {...props} />;
}
