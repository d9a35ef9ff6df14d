import { encodeQR } from "qr";
import logoUrl from "@/assets/art/logo-light.svg?inline";

const INK = "#12104a";
const FINDER = 7;
/**
 * The logo's side as a share of the code's. A quarter of the code may be missing, and the logo
 * takes a twentieth.
 */
const LOGO_SHARE = 0.22;

/** A picture that the browser can draw on a canvas and still read back. */
export async function loadPicture(source: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = "anonymous";
  image.src = source;
  await image.decode();
  return image;
}

interface Square {
  x: number;
  y: number;
  side: number;
}

function fillRound(context: CanvasRenderingContext2D, { x, y, side }: Square, radius: number) {
  context.beginPath();
  context.roundRect(x, y, side, side, radius);
  context.fill();
}

/** Draws `text` as a QR code with soft corners and the logo in its middle, on a white ground. */
export async function drawCode(
  context: CanvasRenderingContext2D,
  text: string,
  { x, y, side }: Square,
): Promise<void> {
  const logo = await loadPicture(logoUrl);
  const bordered = encodeQR(text, "raw", { ecc: "quartile", border: 1 });
  const modules = bordered.slice(1, -1).map((line) => line.slice(1, -1));
  const count = modules.length;
  const unit = side / count;
  // Odd like the count of modules, so that the logo covers whole ones.
  const covered = 2 * Math.round((count * LOGO_SHARE - 1) / 2) + 1;
  const gap = (count - covered) / 2;
  const isCovered = (place: number) => place >= gap && place < gap + covered;
  const isFarEnd = (place: number) => place >= count - FINDER;
  const isFinder = (row: number, column: number) =>
    (row < FINDER && (column < FINDER || isFarEnd(column))) || (isFarEnd(row) && column < FINDER);

  context.fillStyle = INK;
  modules.forEach((line, row) => {
    line.forEach((isDark, column) => {
      if (!isDark || isFinder(row, column) || (isCovered(row) && isCovered(column))) return;
      const module = { x: x + column * unit, y: y + row * unit, side: unit };
      fillRound(context, module, unit * 0.35);
    });
  });

  const far = (count - FINDER) * unit;
  for (const [left, top] of [
    [x, y],
    [x + far, y],
    [x, y + far],
  ] as const) {
    const ring = (inset: number, color: string, radius: number) => {
      context.fillStyle = color;
      const shape = { x: left + inset * unit, y: top + inset * unit };
      fillRound(context, { ...shape, side: (FINDER - 2 * inset) * unit }, radius * unit);
    };
    ring(0, INK, 2);
    ring(1, "#fff", 1.3);
    ring(2, INK, 0.9);
  }

  const inner = (covered - 1.5) * unit;
  const edge = (gap + 0.75) * unit;
  context.drawImage(logo, x + edge, y + edge, inner, inner);
}
