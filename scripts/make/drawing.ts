/** How far a point lies outside the shape; negative inside. A drawing is 100 units wide. */
export type Shape = (x: number, y: number) => number;
export type Point = readonly [x: number, y: number];
/** A shape, its colour as 0xRRGGBB, and how opaque it is. */
export type Layer = readonly [shape: Shape, colour: number, opacity?: number];

const length = (x: number, y: number) => Math.sqrt(x * x + y * y);

export const disc =
  ([cx, cy]: Point, radius: number): Shape =>
  (x, y) =>
    length(x - cx, y - cy) - radius;

export const box =
  ([left, top]: Point, [right, bottom]: Point, corner: number): Shape =>
  (x, y) => {
    const dx = Math.max(left + corner - x, x - right + corner);
    const dy = Math.max(top + corner - y, y - bottom + corner);
    return length(Math.max(dx, 0), Math.max(dy, 0)) + Math.min(Math.max(dx, dy), 0) - corner;
  };

export const line =
  ([ax, ay]: Point, [bx, by]: Point, radius: number): Shape =>
  (x, y) => {
    const [dx, dy] = [bx - ax, by - ay];
    const along = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy)));
    return length(x - ax - dx * along, y - ay - dy * along) - radius;
  };

/** Part of a circle's rim, `spread` radians to each side of its lowest (1) or highest (-1) point. */
export const arc =
  ([cx, cy]: Point, { radius = 10, spread = 1, side = 1, stroke = 2 }): Shape =>
  (x, y) => {
    const [px, py] = [Math.abs(x - cx), (y - cy) * side];
    const angle = Math.min(Math.atan2(px, py), spread);
    return length(px - radius * Math.sin(angle), py - radius * Math.cos(angle)) - stroke;
  };

export const union = (...shapes: Shape[]): Shape =>
  shapes.reduce((one, other) => (x, y) => Math.min(one(x, y), other(x, y)));

export const overlap =
  (one: Shape, other: Shape): Shape =>
  (x, y) =>
    Math.max(one(x, y), other(x, y));

export const grown =
  (shape: Shape, by: number): Shape =>
  (x, y) =>
    shape(x, y) - by;

/** The RGBA pixels of a square picture. The layers lie from the back to the front. */
export function paint(layers: readonly Layer[], side: number): Buffer {
  const unit = side / 100;
  const pixels = Buffer.alloc(side * side * 4);
  for (let row = 0; row < side; row++) {
    for (let column = 0; column < side; column++) {
      const colour = colourAt(layers, [(column + 0.5) / unit, (row + 0.5) / unit], unit);
      pixels.writeUInt32BE(colour, (row * side + column) * 4);
    }
  }
  return pixels;
}

/** As 0xRRGGBBAA. Edges fade over one pixel. */
function colourAt(layers: readonly Layer[], [x, y]: Point, unit: number): number {
  let [red, green, blue, alpha] = [0, 0, 0, 0];
  for (const [shape, colour, opacity = 1] of layers) {
    const cover = Math.min(1, 0.5 - shape(x, y) * unit) * opacity;
    if (cover <= 0) continue;
    red += ((colour >> 16) - red) * cover;
    green += (((colour >> 8) & 0xff) - green) * cover;
    blue += ((colour & 0xff) - blue) * cover;
    alpha += (1 - alpha) * cover;
  }
  if (alpha === 0) return 0;
  const channel = (value: number) => Math.min(255, Math.round(value / alpha));
  const rgb = (channel(red) << 16) | (channel(green) << 8) | channel(blue);
  return rgb * 256 + Math.round(alpha * 255);
}
