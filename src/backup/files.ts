/** Reads what may not be there. */
import { device } from "@/device";

/** The empty text when there is no file. */
export const textAt = async (path: string): Promise<string> =>
  (await device.files.exists(path)) ? device.files.readText(path) : "";

/** None when there is no file. */
export const sizeAt = async (path: string): Promise<number> =>
  (await device.files.stat(path))?.size ?? 0;
