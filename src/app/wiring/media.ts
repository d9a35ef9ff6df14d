import { mediaEngine } from "@/messaging/engines";

export function wireMedia(): void {
  mediaEngine.install(async () => (await import("@/messaging/media/engine")).engine);
}
