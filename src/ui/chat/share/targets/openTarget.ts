import { corvelService } from "@/core/corvel";
import { openQuickChat, openQuickGroupChat } from "@/services/chat/opening";
import type { Target } from "./target";

export function openTarget(target: Target): Promise<void> {
  if (target.kind === "group") return openQuickGroupChat(target.chatId);
  const partner = target.kind === "person" ? target.friend : corvelService.get();
  return openQuickChat(target.chatId, partner);
}
