import { z } from "zod";
import type { Door } from "../../doors";
import { inputOf } from "../../input";
import { refuse } from "../../refusal";
import type { Standing } from "../../security/sessions";
import type { Connection } from "./connections";

interface Options<Input = unknown> {
  /** Who is served besides a device in full standing. */
  also?: readonly Standing[];
  /** For an event that says many things: whether a closed account may still say this. */
  isFarewell?(input: Input): boolean;
  /** The app takes any record for success here, so a refusal must be a text. */
  refusesInWords?: boolean;
}

interface Handler extends Pick<Options, "also" | "refusesInWords"> {
  shape: z.ZodType;
  /** What it returns is the acknowledgement; nothing means a plain "ok". */
  serve(payload: unknown, caller: Connection): unknown;
}

/** After closing its account, the app still tells its friends and clears its chats. */
export const WHILE_LEAVING: Options = { also: ["closed"] };

/**
 * The events that clients may send. Handlers are synchronous: each runs within one turn, unless it gives
 * the steps of one that concerns thousands.
 */
export function createRouter() {
  const handlers = new Map<string, Handler>();
  return {
    on<Input>(
      event: string,
      shape: z.ZodType<Input>,
      handle: (input: Input, caller: Connection) => unknown,
      { isFarewell, ...options }: Options<NoInfer<Input>> = {},
    ): void {
      if (handlers.has(event)) throw new Error(`${event} has a handler already`);
      let compiled: z.ZodType<Input> | undefined;
      handlers.set(event, {
        ...options,
        shape,
        serve(payload, caller) {
          // A compiled shape checks the same in a fraction of the time. Compiling takes a few
          // milliseconds, so it waits for the first event.
          compiled ??= z.compile(shape);
          const input = inputOf(compiled, payload);
          if (caller.standing === "closed" && isFarewell?.(input) === false) refuse("not_allowed");
          return handle(input, caller);
        },
      });
    },

    /** For what is remembered or told of an event: callers can make up names without end. */
    nameOf: (event: string) => (handlers.has(event) ? event : "An unknown event"),

    list: (): Door[] => [...handlers].map(([name, { shape }]) => ({ name, shape })),

    refusesInWords: (event: string) => handlers.get(event)?.refusesInWords === true,

    serve(event: string, payload: unknown, caller: Connection): unknown {
      const handler = handlers.get(event) ?? refuse("invalid_request");
      const { standing } = caller;
      if (standing !== "full" && !handler.also?.some((other) => other === standing)) {
        refuse(standing === "secondStep" ? "second_step_required" : "not_allowed");
      }
      return handler.serve(payload, caller) ?? { status: "ok" };
    },
  };
}

export type Router = ReturnType<typeof createRouter>;
