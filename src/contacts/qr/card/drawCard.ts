/*
 * Paints a contact card on a canvas and returns it as a JPEG. `drawCard` first works out the
 * vertical layout from which optional parts are present, then paints from back to front: artwork,
 * title, white tile, QR code, portrait, name and number. The helpers draw on the same context and
 * rely on the scale and centred alignment set there, so all of them count in artwork units.
 */
import ground from "@/assets/art/qr-card.svg?inline";
import { lettersOf } from "@/core/helpers/text";
import { drawCode, loadPicture } from "./drawCode";

export interface CardContent {
  /** What the code says. */
  link: string;
  title?: string;
  /** A round picture over the name, or its first letter where there is none. */
  portrait?: { source: string | undefined; initial: string };
  name: string;
  /** The digits in groups of three. */
  quon?: string;
}

/** In the units of the artwork. */
const WIDTH = 320;
const MARGIN = 20;
const TILE = { side: 228, padding: 16, radius: 22 };
const PORTRAIT = 56;
/** Sharp enough to be read from another screen or on paper. */
const PIXELS_PER_UNIT = 3;
const QUALITY = 0.92;

type Context = CanvasRenderingContext2D;

function write(context: Context, text: string, y: number, weight: number, size: number): void {
  const font = getComputedStyle(document.documentElement).getPropertyValue("--font");
  context.font = `${weight} ${size}px ${font}`;
  const room = WIDTH - 2 * MARGIN;
  const letters = lettersOf(text);
  let shown = text;
  // Drops one letter at a time until the text with its ellipsis fits into 280 units. The font must
  // be set before this, since `measureText` uses it. The last letter stays even if it is too wide.
  while (letters.length > 1 && context.measureText(shown).width > room) {
    letters.pop();
    shown = `${letters.join("").trimEnd()}…`;
  }
  context.fillStyle = "#fff";
  context.fillText(shown, WIDTH / 2, y);
}

type Portrait = NonNullable<CardContent["portrait"]>;

async function drawPortrait(context: Context, { source, initial }: Portrait, top: number) {
  // Without its picture the card is still whole.
  const picture = source ? await loadPicture(source).catch(() => undefined) : undefined;
  const radius = PORTRAIT / 2;
  const [x, y] = [WIDTH / 2, top + radius];
  // The saved state is what lifts the round clip again. Without the restore at the end, the name
  // and number would be cut to this circle.
  context.save();
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fillStyle = "#fff";
  context.fill();
  context.clip();
  if (picture) {
    const { naturalWidth, naturalHeight } = picture;
    // The shorter side fills the circle and the longer one is cropped evenly: 800 by 400 gives a
    // scale of 0.14, so 112 by 56, with 28 units clipped on either side.
    const scale = PORTRAIT / Math.min(naturalWidth, naturalHeight);
    const [width, height] = [naturalWidth * scale, naturalHeight * scale];
    context.drawImage(picture, x - width / 2, y - height / 2, width, height);
  } else {
    context.font = `600 26px ${getComputedStyle(document.documentElement).getPropertyValue("--font")}`;
    context.fillStyle = "#000";
    context.fillText(initial, x, y + 9);
  }
  context.restore();
}

/** The card as a picture to show, share and save. */
export async function drawCard(card: CardContent): Promise<Blob> {
  const { link, title, portrait, name, quon } = card;
  // With a title, portrait and quon the tile starts at 58, the portrait at 300, the name's
  // baseline is 386 and the height 472, which makes a canvas of 960 by 1416 pixels.
  const tileTop = title ? 58 : 28;
  const portraitTop = tileTop + TILE.side + 14;
  const nameLine = portraitTop + (portrait ? PORTRAIT + 30 : 24);
  const height = nameLine + (quon ? 86 : 30);

  const canvas = document.createElement("canvas");
  canvas.width = WIDTH * PIXELS_PER_UNIT;
  canvas.height = height * PIXELS_PER_UNIT;
  const context = canvas.getContext("2d");
  if (!context) throw new Error("The browser can't draw the card.");
  context.scale(PIXELS_PER_UNIT, PIXELS_PER_UNIT);
  context.textAlign = "center";

  const art = await loadPicture(ground);
  // Keeps the artwork's proportions when it is tall enough, letting the rest fall off the bottom,
  // and stretches it when the card is taller.
  const artHeight = Math.max(height, (WIDTH * art.naturalHeight) / art.naturalWidth);
  context.drawImage(art, 0, 0, WIDTH, artHeight);
  if (title) write(context, title, 38, 700, 22);

  const left = (WIDTH - TILE.side) / 2;
  context.fillStyle = "#fff";
  context.shadowColor = "rgb(0 8 57 / 0.35)";
  // Canvas shadows ignore the context's scale, so the blur is given in real pixels.
  context.shadowBlur = 24 * PIXELS_PER_UNIT;
  context.beginPath();
  context.roundRect(left, tileTop, TILE.side, TILE.side, TILE.radius);
  context.fill();
  // Otherwise the code, portrait and text drawn next would cast shadows too.
  context.shadowColor = "transparent";
  const side = TILE.side - 2 * TILE.padding;
  await drawCode(context, link, { x: left + TILE.padding, y: tileTop + TILE.padding, side });

  if (portrait) await drawPortrait(context, portrait, portraitTop);
  write(context, name, nameLine, 600, 20);
  if (quon) {
    write(context, "Quon", nameLine + 24, 500, 13);
    write(context, quon, nameLine + 58, 700, 30);
  }

  return new Promise((resolve, reject) => {
    const take = (file: Blob | null) =>
      file ? resolve(file) : reject(new Error("The browser can't keep the card."));
    canvas.toBlob(take, "image/jpeg", QUALITY);
  });
}
