/*
 * Names the record store that holds one open chat's `ChatState`.
 */
import type { RecordStore } from "@/core/createStore";
import type { ChatState } from "./state";

export type ChatStore = RecordStore<ChatState>;
