/*
 * Builds the wallpapers as four groups of named pictures. Each drawing function returns one SVG
 * text, and wallpapers() wraps these texts under the names that the object literals give them. The
 * texts are drawn once, while the module loads, and stay in memory. Calling render only turns a
 * text into bytes, so it may be called again and gives the same bytes.
 */
import type { Picture } from "../picture";
import { lights, silk } from "./calm";
import { doodles } from "./doodles";
import { engraving } from "./engraved";
import { arches, foliage, landscape, sea } from "./scenes";
import { HEIGHT, WIDTH } from "./svg";

/** Messages lie on all of these, so nothing in them is as loud as a bubble. */
function wallpapers(drawings: Record<string, string>): Record<string, Picture> {
  // The size is the same for each entry, so a drawing has to be made for a box of WIDTH by HEIGHT,
  // 480 by 960, as picture() in svg.ts sets it.
  const entries = Object.entries(drawings).map(([name, svg]) => [
    name,
    { extension: ".svg", width: WIDTH, height: HEIGHT, render: async () => Buffer.from(svg) },
  ]);
  return Object.fromEntries(entries);
}

export const ENGRAVED = wallpapers({
  MIDNIGHT: engraving({
    ground: ["#071233", "#03050f"],
    ink: "#96a2f6",
    strength: 0.42,
    light: ["#2a2aa0", 0.55],
  }),
  PAPER: engraving({
    ground: ["#ffffff", "#eef1fd"],
    ink: "#3e39df",
    strength: 0.3,
    light: ["#dfe4ff", 0.9],
  }),
  SAGE: engraving({
    ground: ["#eef4ea", "#dbe8dc"],
    ink: "#2f6b4f",
    strength: 0.34,
    light: ["#fbfdf4", 0.9],
  }),
  BRASS: engraving({
    ground: ["#1b1712", "#0c0a08"],
    ink: "#d9b36c",
    strength: 0.4,
    light: ["#4a3212", 0.6],
  }),
});

export const DOODLES = wallpapers({
  PLAYTIME: doodles({ ground: ["#e9ecfd", "#dfe3fa"], ink: "#4a46c8", strength: 0.24 }),
  BEDTIME: doodles({ ground: ["#14163a", "#0b0c20"], ink: "#a9b1ff", strength: 0.24 }),
  MINT: doodles({ ground: ["#ddf1e6", "#cfe8de"], ink: "#1f6a55", strength: 0.24 }),
});

export const CALM = wallpapers({
  DAWN: lights(
    ["#fbe9dd", "#dfe3fb"],
    { colour: "#ffc9a8", centre: [420, 140], radius: 420, opacity: 0.9 },
    { colour: "#f6b9d0", centre: [60, 420], radius: 400, opacity: 0.7 },
    { colour: "#b9c3ff", centre: [420, 860], radius: 440, opacity: 0.8 },
  ),
  LAGOON: lights(
    ["#0d4a55", "#06222f"],
    { colour: "#2fa39a", centre: [90, 120], radius: 440, opacity: 0.7 },
    { colour: "#1a6f94", centre: [430, 470], radius: 420, opacity: 0.7 },
    { colour: "#0d3d63", centre: [80, 900], radius: 420, opacity: 0.9 },
  ),
  DUSK: lights(
    ["#2a2268", "#140f2e"],
    { colour: "#4f46d6", centre: [60, 90], radius: 430, opacity: 0.8 },
    { colour: "#b04a7d", centre: [440, 560], radius: 420, opacity: 0.6 },
    { colour: "#e2825a", centre: [120, 980], radius: 400, opacity: 0.55 },
  ),
  ROSE: silk({ ground: ["#fbeef0", "#f3dbe3"], ink: "#b0476f", strength: 0.2 }),
  PLUM: silk({ ground: ["#46284f", "#23132b"], ink: "#f0b8dc", strength: 0.16 }),
});

/**
 * Where a ridge stands follows from the horizon and the number of ridges. DUNES has four, so
 * landscape() sets them 520 / 4.4 = 118 apart, at 440, 558, 676 and 795; a fifth would move all
 * but the first. In LEAVES, the root at 60,1010 lies 50 below the picture, so that branch grows in
 * from outside. In ARCHES, the third colour is the ground again, which makes that ring look like a
 * gap.
 */
export const ART = wallpapers({
  DUNES: landscape({
    sky: ["#f7d9bd", "#fbe7cf"],
    sun: { centre: [330, 300], radius: 58, colour: "#fff4e0", halo: "#fff1d6" },
    horizon: 440,
    swell: 22,
    ridges: [
      ["#f0bd92", "#e9a97c"],
      ["#e39c72", "#d4825c"],
      ["#c9704f", "#b25b43"],
      ["#9c4a3b", "#7d3732"],
    ],
  }),
  HILLS: landscape({
    sky: ["#cfe6e4", "#eef5ea"],
    sun: { centre: [130, 250], radius: 44, colour: "#fffdf0", halo: "#ffffff" },
    horizon: 380,
    swell: 30,
    ridges: [
      ["#bcdad2", "#a9cdc2"],
      ["#8fbcae", "#79aa9b"],
      ["#5d9486", "#4a8174"],
      ["#35695f", "#28554d"],
      ["#1c433e", "#143430"],
    ],
  }),
  TIDE: sea(),
  LEAVES: foliage(
    ["#f4ede1", "#eadfcd"],
    { root: [470, 420], angle: -38, size: 1.1, colour: "#c9d3b4", leaves: 5 },
    { root: [10, 560], angle: 42, size: 1, colour: "#e3b89b", leaves: 5 },
    { root: [420, 960], angle: -22, size: 1.25, colour: "#a9bfa4", leaves: 6 },
    { root: [60, 1010], angle: 14, size: 0.9, colour: "#d99f86", leaves: 5 },
    { root: [40, 130], angle: 70, size: 0.8, colour: "#d6dcc6", leaves: 5 },
  ),
  ARCHES: arches("#f1e9de", ["#e6d8c6", "#dfb9a0", "#f1e9de", "#b9c6c0", "#8fa6a6"]),
});
