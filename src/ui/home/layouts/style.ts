/** Turns the style that a server's layout asks for into CSS. */
import type { CSSProperties } from "react";
import { isRecord } from "@/wire/json";

const SIDES = ["Top", "Right", "Bottom", "Left"];
const CORNERS = ["TopLeft", "TopRight", "BottomRight", "BottomLeft"];

/** All that a layout may set. The general come first, so that the particular win. */
const PROPERTIES = [
  ...["flex", "flexGrow", "flexShrink", "flexBasis", "flexDirection", "flexWrap"],
  ...["justifyContent", "alignItems", "alignSelf", "alignContent", "gap", "rowGap", "columnGap"],
  ...["width", "minWidth", "maxWidth", "height", "minHeight", "maxHeight", "aspectRatio"],
  ...["", "Horizontal", "Vertical", ...SIDES].flatMap((side) => [
    `margin${side}`,
    `padding${side}`,
  ]),
  ...["", ...SIDES].flatMap((side) => [`border${side}Width`, `border${side}Color`]),
  ...["", ...CORNERS].map((corner) => `border${corner}Radius`),
  ...["borderStyle", "backgroundColor", "color", "opacity", "overflow"],
  ...["fontSize", "fontWeight", "fontStyle", "lineHeight", "letterSpacing"],
  ...["textAlign", "textDecorationLine", "textTransform"],
  ...["position", "top", "right", "bottom", "left", "zIndex"],
];

/** A word, a plain number or share, or a colour: nothing that loads or computes. */
const PLAIN_VALUE = /^([a-z-]+|-?[\d.]+%?|#[\da-f]+|(rgb|hsl)a?\([\d\s.,%/]+\))$/i;

function cssValue(property: string, value: unknown): string | number | undefined {
  if (property === "position") return value === "absolute" ? value : undefined;
  // CSS would take a bare line height as a factor.
  if (typeof value === "number") return property === "lineHeight" ? `${value}px` : value;
  return typeof value === "string" && PLAIN_VALUE.test(value) ? value : undefined;
}

export function toCss(style: unknown): CSSProperties {
  if (!isRecord(style)) return {};
  return Object.fromEntries(
    PROPERTIES.flatMap((property) => {
      const value = cssValue(property, style[property]);
      const name = property.replace("Horizontal", "Inline").replace("Vertical", "Block");
      return value === undefined ? [] : [[name, value]];
    }),
  );
}
