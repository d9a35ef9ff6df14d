import * as z from "zod/mini";
import { PINLENGTH } from "../enums";

/**
 * Said to a device that hasn't shown the account's PIN since that was changed on another one. To all others the server
 * says nothing, as earlier servers do.
 */
export const newPinWord = z.object({
  changedPinDT: z.string(),
  changedPinBy: z.string(),
  pinStatus: z.enum(PINLENGTH),
});
export type NewPinWord = z.output<typeof newPinWord>;
