/*
 * Builds the one router through which the app's socket events reach their handlers. Each family
 * registers its own events on the same fresh router and works with the same hub, so what one
 * handler changes there the others find.
 */
import type { Hub } from "../hub";
import { createRouter, type Router } from "../line/router";
import { callHandlers } from "./calls";
import { chatHandlers } from "./chat";
import { conversationHandlers } from "./conversations";
import { deviceHandlers } from "./devices";
import { friendHandlers } from "./friends";
import { groupConfigHandlers } from "./groupConfig";
import { groupHandlers } from "./groups";
import { inboxHandlers } from "./inbox";
import { presenceHandlers } from "./presence";
import { serviceHandlers } from "./service";
import { unavailableHandlers } from "./unavailable";

/**
 * An event family takes effect only by standing in this list.
 */
const FAMILIES: ((router: Router, hub: Hub) => void)[] = [
  callHandlers,
  chatHandlers,
  conversationHandlers,
  deviceHandlers,
  friendHandlers,
  groupConfigHandlers,
  groupHandlers,
  inboxHandlers,
  presenceHandlers,
  serviceHandlers,
  unavailableHandlers,
];

export function createHandlers(hub: Hub): Router {
  const router = createRouter();
  for (const addFamily of FAMILIES) addFamily(router, hub);
  return router;
}
