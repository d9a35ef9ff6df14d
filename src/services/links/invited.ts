import { createStore } from "@/core/createStore";

/** An invitation has led somebody here who isn't signed in yet. It is followed once he is. */
export const isInvited = createStore(false);
