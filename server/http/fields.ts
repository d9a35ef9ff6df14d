/** The fields of which requests are made, each with its check. */
import { z } from "zod";
import { ECALLSTATES, PINLENGTH } from "@/wire/enums";
import { isOn, parseJson } from "@/wire/json";
import { isBorrowedName } from "@/wire/names";
import { isUserNumber, padNumber } from "@/wire/numbers";
import { trimName } from "@/wire/trim";
import { MOST_VALUES } from "../input";
import { isHandle } from "../security/deviceHandle";

export const nothing = z.object({});

export const text = (longest = 200) => z.string().max(longest);

/** Absent, null and the empty text all mean "not given". */
export function optional<Value>(field: z.ZodType<Value>) {
  return z
    .preprocess((value) => (value === null || value === "" ? undefined : value), field.optional())
    .optional();
}

export function jsonText<Value>(shape: z.ZodType<Value>) {
  return text(10_000).transform(parseJson).pipe(shape);
}

export const textOrNumber = (longest = 200) =>
  z.union([z.string(), z.number()]).transform(String).pipe(text(longest));

export const userNumber = textOrNumber(20)
  .transform(padNumber)
  .refine(isUserNumber, "expected a number of nine digits");

/** User numbers joined by commas. */
export const numberList = text(100_000)
  .transform((joined): (string | number)[] => joined.split(",").filter(Boolean))
  .refine(({ length }) => length <= MOST_VALUES, "expected fewer numbers")
  .pipe(z.array(userNumber));

/** A record that has been through the phone's database carries its flags as numbers or text. */
export const flag = z.literal([true, false, 0, 1, "0", "1", "true", "false"]).transform(isOn);

export const count = z.coerce.number().int().min(0).max(1_000_000);
export const digest = z.string().regex(/^[0-9a-f]{64}$/, "expected a digest of 64 hex digits");
export const pinPair = jsonText(z.object({ PIN: digest, RPIN: digest }));
export const pinLength = z.enum(PINLENGTH);
export const permission = z.enum(ECALLSTATES).exclude(["GENERALERROR", "USER_NOT_FOUND"]);
/** The database gives a text back only up to a zero, and would then find no device under it. */
export const deviceId = text()
  .min(1)
  .refine((id) => !id.includes("\0"), "expected no zero character");
/** Of the device that asks. Others know its handle. */
export const ownId = deviceId.refine((id) => !isHandle(id), "expected no handle");
export const publicKey = text(4096).min(1);
/** A name of nothing but invisible characters comes out empty. */
export const personName = text(100).overwrite(trimName);
/** What others read, who didn't choose it, may not pass for the service. */
export const ownName = personName
  .min(1)
  .refine((name) => !isBorrowedName(name), "expected a name of one's own");

/** The app's take a few thousand characters. A page of friends has a hundred of them, so a much larger one is dropped. */
export const LARGEST_THUMBNAIL = 20_000;
export const thumbnail = z
  .string()
  .transform((text) => (text.length > LARGEST_THUMBNAIL ? undefined : text));

export const email = text(254).trim().toLowerCase().pipe(z.email());

/** What the app says about the device it runs on, in whichever request. */
export const deviceDetails = z.object({
  deviceName: optional(text()),
  deviceModel: optional(text()),
  deviceChannel: optional(text()),
  osVersion: optional(textOrNumber()),
  appVersion: optional(text()),
  buildVersion: optional(textOrNumber()),
  devicePublicKey: optional(publicKey),
});
