/*
 * Assembles the HTTP side of the server on one Fastify instance. Failure handling, admission and
 * multipart support are set up first, then one workplace is built and handed to each family of
 * routes in turn. The routers in it differ only in their base path and share the same admission.
 */
import multipart from "@fastify/multipart";
import type { FastifyInstance } from "fastify";
import type { Context } from "../context";
import { admitRequests } from "../http/admission";
import { handleFailures } from "../http/failures";
import { createRouter } from "../http/router";
import { createGuard } from "../security/guard";
import { accountRoutes } from "./account/account";
import { deviceRoutes } from "./account/devices";
import { loginIdRoutes } from "./account/loginId";
import { mailedCodeRoutes } from "./account/mailedCodes";
import { pinRoutes } from "./account/pins";
import { recoveryRoutes } from "./account/recovery";
import { registrationRoutes } from "./account/registration";
import { signInRoutes } from "./account/signIn";
import { backupRoutes } from "./backup";
import { backupObjectRoutes } from "./backupObjects";
import { callRoutes } from "./calls";
import { catalogueRoutes } from "./catalogue";
import { conversationRoutes } from "./conversations";
import type { Family, Workplace } from "./family";
import { fileRoutes } from "./files";
import { friendRoutes } from "./friends";
import { linkRoutes } from "./links";
import { pageRoutes } from "./pages";
import { reportRoutes } from "./reports";
import { serviceRoutes } from "./service";

/**
 * A new family must be listed here, or its routes are never added.
 */
const FAMILIES: Family[] = [
  registrationRoutes,
  signInRoutes,
  accountRoutes,
  pinRoutes,
  recoveryRoutes,
  mailedCodeRoutes,
  loginIdRoutes,
  deviceRoutes,
  friendRoutes,
  linkRoutes,
  conversationRoutes,
  callRoutes,
  fileRoutes,
  catalogueRoutes,
  backupRoutes,
  backupObjectRoutes,
  reportRoutes,
  serviceRoutes,
  pageRoutes,
];

export async function addRoutes(app: FastifyInstance, context: Context): Promise<void> {
  handleFailures(app, context.settings);
  // Made once and before the routers, because each of them is handed it, as are the families.
  const takeTurn = admitRequests(app, context);
  // Awaited so that the plugin is loaded before the first route is declared.
  await app.register(multipart);
  const routerAt = (base: string) => createRouter(app, { ...context, takeTurn }, base);
  const workplace: Workplace = {
    ...context,
    app,
    takeTurn,
    guard: createGuard(context),
    main: routerAt("/v9/api"),
    shared: routerAt("/api"),
    stickers: routerAt("/sticker/api"),
    root: routerAt(""),
  };
  // Families run synchronously and nothing they return is awaited. One that throws stops the loop
  // and rejects the promise of `addRoutes`.
  for (const family of FAMILIES) family(workplace);
}
