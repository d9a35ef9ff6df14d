import { device } from "@/device";

const { documents } = device.files.folders;
const media = `${documents}/Yarvo`;

export const paths = {
  /** The media folder. Messages name their files relative to it. */
  directoryUrl: media,
  docDirectory: `file://${media}/`,
  wallpaperDirectory: `${media}/wallpapers`,
  stickersDirectory: `${media}/stickers`,
  mainDocDirectory: `file://${documents}/`,
  /** Where files that are shared into the app arrive. */
  vemmoDirectoryAndroid: `${documents}/vemmoMedia/`,
};
