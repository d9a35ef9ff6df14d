/*
 * Downloads three pictures side by side and stores them on the device, where one that fails
 * becomes null without holding up the others.
 */
import { device } from "@/device";
import { logFailure } from "../debugLog";
import { globalState } from "../globalState";
import { fetchWhole } from "../server/fetchWhole";

const DOWNLOAD_DEADLINE_MS = 20_000;

async function download(address: string, path: string): Promise<string | null> {
  try {
    const { status, body } = await fetchWhole(address, DOWNLOAD_DEADLINE_MS);
    // Any other status ends here, with nothing written or logged.
    if (status !== 200) return null;
    await device.files.write(path, body);
    return path;
  } catch (error) {
    logFailure("Downloading a tutorial picture", error);
    return null;
  }
}

/** The local paths of the three pictures, with null for each that didn't come. */
export function downloadAllTutorialImages(
  language: string,
  theme: string,
): Promise<(string | null)[]> {
  const folder = `${globalState.tutorialFilesUrl}/tutorial/${language}/${theme}`;
  const names = [1, 2, 3].map((slide) => `${theme === "dark" ? "d" : "l"}${slide}.png`);
  // The results stand in the order of the slides, whichever download ends first.
  return Promise.all(
    names.map((name) => download(`${folder}/${name}`, `${globalState.directoryUrl}/${name}`)),
  );
}
