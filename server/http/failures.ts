import type { FastifyError, FastifyInstance } from "fastify";
import { Refusal } from "../refusal";
import type { Settings } from "../settings";

/** Answers what no route could: a bad token, an unreadable body, or a fault of our own. */
export function handleFailures(app: FastifyInstance, { reportFault }: Settings): void {
  app.setErrorHandler((error: FastifyError, request, reply) => {
    const status = error.statusCode ?? 500;
    if (status === 401) return reply.code(401).send({ status: "error", data: "Unauthorised" });
    const isRefusal = error instanceof Refusal;
    if (isRefusal || status < 500) {
      const { message } = error;
      const { data } = isRefusal ? error : new Refusal("invalid_request", { message });
      // Not 200, as other refusals are: a download would take it for the file.
      const isBusy = data.statusCode === "server_busy";
      return reply.code(isBusy ? 503 : 200).send({ status: "error", data });
    }
    // The route's pattern, not the address asked for: queries hold numbers, keys and emails.
    reportFault(`${request.method} ${request.routeOptions.url}`, error);
    return reply.code(500).send({ status: "error", data: "The server failed." });
  });
}
