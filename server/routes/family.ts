import type { FastifyInstance } from "fastify";
import type { Context } from "../context";
import type { TakeTurn } from "../http/admission";
import type { Router } from "../http/router";
import type { Guard } from "../security/guard";

/** What each family of routes is handed. */
export interface Workplace extends Context {
  guard: Guard;
  /** Under /v9/api: accounts, friends, links and uploads. */
  main: Router;
  /** Under /api: chats, calls, screenshot settings, backups and diagnostics. */
  shared: Router;
  /** Under /sticker/api. */
  stickers: Router;
  root: Router;
  /** For the few answers that aren't JSON. */
  app: FastifyInstance;
  takeTurn: TakeTurn;
}

export type Family = (workplace: Workplace) => void;
