import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import type { z } from "zod";
import { isRecord } from "@/wire/json";
import type { Context } from "../context";
import { inputOf } from "../input";
import { Refusal, refuse, unauthorised } from "../refusal";
import { handleOf } from "../security/deviceHandle";
import { findSession, type Session, type Standing } from "../security/sessions";
import type { Waits } from "../security/waits";
import { isSteps } from "../steps";
import type { TakeTurn } from "./admission";
import { tokenOf } from "./callers";

type Method = "GET" | "POST" | "PUT";
type Endpoint = `${Method} ${string}`;

export interface RouteOptions {
  /** Standings besides "full" that may use the route. */
  also?: Standing[];
  /** The app shows this route's refusal word for word, so `data` is the sentence, with the code beside it. */
  refusesInWords?: boolean;
  /** The answer is the whole body, without `{ status, data }` around it. */
  bare?: boolean;
}

interface Asker {
  request: FastifyRequest;
  waits: Waits;
  /** The network address the request came from. */
  address: string;
}

/**
 * Declares a route. `shape` describes body, query and path values together. What concerns thousands gives its
 * `Steps`.
 */
type Declare<Caller> = <Input>(
  endpoint: Endpoint,
  shape: z.ZodType<Input>,
  handle: (input: Input, caller: Caller & Asker) => unknown,
  options?: RouteOptions,
) => void;

export interface Router {
  /** For anybody. The token may be good for nothing. */
  open: Declare<{ token: string }>;
  /** For a device with a token of any kind. */
  device: Declare<{ udid: string }>;
  /** For a signed-in account. */
  user: Declare<Session & { token: string }>;
}

export type DeviceCaller = { udid: string } & Asker;
export type UserCaller = Session & { token: string } & Asker;

export function createRouter(
  app: FastifyInstance,
  context: Context & { takeTurn: TakeTurn },
  base: string,
): Router {
  const { store, addressOf, underWay, takeTurn } = context;

  /** Between two stretches of long work the others have their turns. `checkCaller` throws once he may go on no more. */
  async function inTurns(
    request: FastifyRequest,
    result: unknown,
    checkCaller: () => unknown,
  ): Promise<unknown> {
    if (!isSteps(result)) return result;
    while (true) {
      const { done, value } = result.next();
      if (done) return value;
      await takeTurn(request);
      checkCaller();
    }
  }

  function routesFor<Caller>(
    identify: (token: string, options: RouteOptions) => Caller,
  ): Declare<Caller> {
    return (endpoint, shape, handle, options = {}) => {
      const [method = "", path] = endpoint.split(" ");
      app.route({
        method,
        url: `${base}/${path}`,
        // Many of these GETs change things; a HEAD must not.
        exposeHeadRoute: false,
        config: { shape },
        handler: (request, reply) =>
          underWay.follow(
            answer(reply, options, async () => {
              const findCaller = () => identify(tokenOf(request), options);
              const caller = findCaller();
              const address = addressOf(request.raw);
              const asker = { ...caller, request, address, waits: request.waits };
              const result = await handle(readInput(request, shape), asker);
              return inTurns(request, result, findCaller);
            }),
          ),
      });
    };
  }

  return {
    open: routesFor((token) => ({ token })),

    device: routesFor((token) => {
      const holder = store.tokens.find(token);
      if (!holder || holder.state === "outdated") throw unauthorised();
      const { kind, udid } = holder;
      if (store.devices.isBlocked(udid)) refuse("device_blocked");
      // An account's token speaks for its device to that account alone. Whoever has stolen one would win others
      // with it, for accounts of his own, and so pass for that phone for ever.
      return { udid: kind === "device" ? udid : handleOf(`account on ${udid}`) };
    }),

    user: routesFor((token, { also = [] }) => {
      const session = findSession(store, token);
      if (session && ["full", ...also].includes(session.standing)) return { ...session, token };
      if (session?.standing === "secondStep") refuse("second_step_required");
      throw unauthorised();
    }),
  };
}

async function answer(reply: FastifyReply, options: RouteOptions, work: () => unknown) {
  reply.header("Cache-Control", "no-store");
  try {
    const data = (await work()) ?? "";
    return options.bare ? data : { status: "ok", data };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    if (!options.refusesInWords) return { status: "error", data: error.data };
    return { status: "error", data: error.message, statusCode: error.data.statusCode };
  }
}

function readInput<Input>(request: FastifyRequest, shape: z.ZodType<Input>): Input {
  const body = request.body ?? {};
  if (!isRecord(body)) refuse("invalid_request", { message: "The body must be a JSON object." });
  return inputOf(shape, Object.assign({ ...body }, request.query, request.params));
}
