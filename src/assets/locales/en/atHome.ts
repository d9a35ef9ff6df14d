import { home } from "./home";
import { homeExtras } from "./homeExtras";
import { messaging } from "./messaging";
import { services } from "./services";

/** What the chat list may show ahead of the engines, beside `atStart` and `atLock`. */
export const atHome = { ...home, ...homeExtras, ...messaging, ...services };
