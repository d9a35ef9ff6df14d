import * as z from "zod/mini";
import { type ApiReply, type OkReply, type Refusal, refusalSchema } from "@/wire/records/account";
import { ApiError, RefusalError } from "../errors";

const envelope = z.object({
  status: z.enum(["ok", "error"]),
  data: z.optional(z.unknown()),
  /** The code beside a refusal that is a mere sentence. */
  statusCode: z.optional(z.string()),
});

/** A sentence from the server is in English: its code finds the one in the person's language. */
function refusalIn({ data, statusCode }: z.infer<typeof envelope>): Refusal {
  if (typeof data === "string" && statusCode) return { statusCode, message: data };
  return refusalSchema.safeParse(data).data ?? "";
}

/** Names where the answer departs from its shape, never what it holds. */
export function requireShape<Value>(shape: z.ZodMiniType<Value>, value: unknown): Value {
  const result = shape.safeParse(value);
  if (result.success) return result.data;
  const places = result.error.issues.slice(0, 5).map((issue) => issue.path.join(".") || "its top");
  throw new ApiError("malformed", `The server's answer doesn't fit at ${places.join(", ")}`);
}

/** For operations whose callers act on a refusal: they must look at `status` to reach the data. */
export function reply(body: Promise<unknown>): Promise<ApiReply>;
export function reply<Data>(
  body: Promise<unknown>,
  shape: z.ZodMiniType<Data>,
): Promise<ApiReply<Data>>;
export async function reply(
  body: Promise<unknown>,
  shape: z.ZodMiniType = z.unknown(),
): Promise<ApiReply> {
  const answer = requireShape(envelope, await body);
  const { status } = answer;
  return status === "ok"
    ? { status, data: requireShape(shape, answer.data) }
    : { status, data: refusalIn(answer) };
}

/** For operations whose callers take resolving for done: a refusal rejects with a `RefusalError`. */
export function accepted(body: Promise<unknown>): Promise<OkReply>;
export function accepted<Data>(
  body: Promise<unknown>,
  shape: z.ZodMiniType<Data>,
): Promise<OkReply<Data>>;
export async function accepted(
  body: Promise<unknown>,
  shape: z.ZodMiniType = z.unknown(),
): Promise<OkReply> {
  const answer = await reply(body, shape);
  if (answer.status === "error") throw new RefusalError(answer.data);
  return answer;
}

/** A token, a link or an address: useless when empty. */
export const filledText = z.string().check(z.minLength(1));
