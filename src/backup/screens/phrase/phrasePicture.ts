/** In the units of the drawing, on a ground of its own, so that it can be read anywhere. */
const TILE = { width: 150, height: 44 };
const MARGIN = 24;
const PIXELS_PER_UNIT = 3;

/** The words in two columns, as on the page. */
export async function drawPhrase(phrase: readonly string[], title: string): Promise<Blob> {
  const rows = Math.ceil(phrase.length / 2);
  const canvas = new OffscreenCanvas(
    (2 * TILE.width + 3 * MARGIN) * PIXELS_PER_UNIT,
    (rows * TILE.height + 3 * MARGIN) * PIXELS_PER_UNIT,
  );
  const context = canvas.getContext("2d");
  if (!context) throw new Error("A picture can't be drawn here");
  const font = getComputedStyle(document.documentElement).getPropertyValue("--font");
  context.scale(PIXELS_PER_UNIT, PIXELS_PER_UNIT);
  context.fillStyle = "#fff";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.fillStyle = "#111";
  context.font = `700 16px ${font}`;
  context.fillText(title, MARGIN, 1.5 * MARGIN);
  for (const [place, word] of phrase.entries()) {
    const x = MARGIN + (place % 2) * (TILE.width + MARGIN);
    const y = 3 * MARGIN + Math.floor(place / 2) * TILE.height;
    context.font = `400 12px ${font}`;
    context.fillText(String(place + 1), x, y);
    context.font = `600 17px ${font}`;
    context.fillText(word.toUpperCase(), x + 24, y);
  }
  return canvas.convertToBlob({ type: "image/jpeg", quality: 0.9 });
}
