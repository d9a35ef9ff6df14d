/** What an incoming message sounds like while the app is open. The first is the app's own. */
export const MESSAGE_TONES = [
  { soundID: "default", title: "Default", file: "inappincominglow.wav" },
  { soundID: "drop", title: "Drop", file: "tones/drop.mp3" },
  { soundID: "wood", title: "Wood", file: "tones/wood.mp3" },
  { soundID: "harp", title: "Harp", file: "tones/harp.mp3" },
  { soundID: "bell", title: "Bell", file: "tones/bell.mp3" },
  { soundID: "arcade", title: "Arcade", file: "tones/arcade.mp3" },
] as const;
