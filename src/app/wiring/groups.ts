/*
 * Installs the group engine's loader, which imports the groups module only when it runs.
 */
import { groupEngine } from "@/messaging/engines";

export function wireGroups(): void {
  groupEngine.install(async () => (await import("@/groups")).engine);
}
