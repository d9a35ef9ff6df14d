import type { FastifyInstance } from "fastify";
import type { z } from "zod";

/** A way into the server, with the shape of its input: null for a route that reads only its path. */
export interface Door {
  /** A route's method and path, or an event's name. */
  name: string;
  shape: z.ZodType | null;
}

declare module "fastify" {
  interface FastifyContextConfig {
    shape?: z.ZodType;
  }
}

/** The list fills as routes are added, in whichever way. */
export function listRoutes(app: FastifyInstance): Door[] {
  const routes: Door[] = [];
  app.addHook("onRoute", ({ method, url, config }) => {
    for (const verb of [method].flat()) {
      routes.push({ name: `${verb} ${url}`, shape: config?.shape ?? null });
    }
  });
  return routes;
}
