import { createStore } from "../createStore";

/** The id of the chat that nothing lies over but layers; empty for none. The chat's screen sets it. */
export const chatInFront = createStore("");
