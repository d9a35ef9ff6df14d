/*
 * Checks how a stored wallpaper becomes a colour, a picture and a shade, from JSON through the
 * descriptor to the look.
 */
import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { wallpaperFrom } from "@/services/wallpapers/descriptor";
import { lookOf } from "./look";

const { stickersDirectory: stickers, wallpaperDirectory: photos } = globalState;

// A file name that climbs out of its folder gives no picture, an opacity that isn't a number gives
// 0, and an extension already there isn't added twice.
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
])("the wallpaper %j", (stored, look) => {
  const wallpaper = wallpaperFrom(JSON.stringify(stored));
  expect(wallpaper && lookOf(wallpaper)).toEqual(look);
});
