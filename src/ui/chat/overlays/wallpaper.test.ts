/*
 * Checks the look made from each wallpaper type, broken values included.
 */
import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { lookOf } from "./wallpaper";

/**
 * Taken from globalState, so the expected paths follow the folders lookOf uses.
 */
const { stickersDirectory: stickers, wallpaperDirectory: photos } = globalState;

test.each([
  [
    { type: "Solid", solidColor: "#123", opacity: 0.4 },
    { color: "#123", shade: 0.4 },
  ],
  [
    { type: "Image", fileName: "a.jpg" },
    { picture: `${photos}/a.jpg`, shade: 0 },
  ],
  [{ type: "Image", fileName: "../../a.jpg", opacity: "x" }, { shade: 0 }],
  [
    { type: "AppWallpaper", fileName: "b", extension: ".png" },
    { picture: `${stickers}/b.png`, shade: 0 },
  ],
  [
    { type: "AppWallpaper", fileName: "b.png", extension: ".png" },
    { picture: `${stickers}/b.png`, shade: 0 },
  ],
])("the wallpaper %j", (wallpaper, look) => {
  // toEqual ignores undefined keys: the name with ../ gives no picture and so equals { shade: 0 }.
  expect(lookOf(wallpaper)).toEqual(look);
});
