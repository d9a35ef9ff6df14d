import { api } from "./api";
import { callScreens } from "./callScreens";
import { security } from "./security";

/** What the lock may show ahead of the engines, beside `atStart`. */
export const atLock = { ...api, ...callScreens, ...security };
