import { device } from "@/device";
import { MOST_PIXELS } from "@/device/shared/pictures";
import { logFailure } from "../debugLog";

/** For pictures from other people, before an `img` gets them. A file that is no picture does no harm there. */
export async function isTooLargeToDraw(picture: Blob): Promise<boolean> {
  try {
    const { width, height } = await device.pictures.measure(picture);
    return width * height > MOST_PIXELS;
  } catch (error) {
    logFailure("Measuring a received picture", error);
    return false;
  }
}
