import { inBackground } from "@/core/debugLog";

/** Starts `work` at once and doesn't wait. Whether it throws or rejects, the caller goes on. */
export function start(what: string, work: () => unknown): void {
  inBackground(what, (async () => work())());
}
