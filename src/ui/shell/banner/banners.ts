import { EListners } from "@/core/channels";
import { createStore } from "@/core/createStore";
import { channel, emitLocalEvent } from "@/core/events";
import { noteChoice } from "@/core/state/chatInFront";
import type { BannerRequest } from "@/messaging/control/ports";
import { isClosedNow } from "@/services/chat/closedChat";
import { messageFrom } from "@/wire/records/message";

export interface ShownBanner extends BannerRequest {
  id: number;
  /** A finger or the keyboard's focus lies on it, or somebody is answering: no other banner takes its place. */
  isHeld: boolean;
  /** Something else has taken it away: the answer that was begun in it isn't given up. */
  isCutOff: boolean;
  /** Keeps the banner on the screen, until the result is called. */
  hold(): () => void;
  /** Takes the banner off the screen, and tells the code that raised it whether it was tapped. */
  end(wasTapped: boolean): void;
}

/**
 * The channels of one banner, by its message's creation time. Any value hides it; a first `true`
 * expands it.
 */
export const hideBannerChannel = (created: string) =>
  channel<unknown>(`topNotfication_onHideListner_${created}`);
export const expandBannerChannel = (created: string) =>
  channel<boolean>(`topNotification_${created}`);

export const shownBanner = createStore<ShownBanner | undefined>(undefined);

let lastId = 0;

/** Takes the banner away when the person closes it, or has answered. */
export function hideBanner(): void {
  shownBanner.get()?.end(false);
}

/** Takes the banner away for a chat that opens, for the lock, and for an erased message. */
export function cutBannerOff(): void {
  const banner = shownBanner.get();
  if (banner) banner.isCutOff = true;
  hideBanner();
}

/** It may have been expanded before its chat was locked. One of a locked chat never shows the words. */
export function tellsOfClosedChat(banner?: BannerRequest | null): boolean {
  return Boolean(banner?.reply) && isClosedNow(messageFrom(banner?.message).conversationId);
}

/** In a busy group, somebody writes before one has read that one was mentioned. */
function coversMention({ sender, message }: BannerRequest, shown: ShownBanner): boolean {
  const isSameChat = message.conversationId === shown.message.conversationId;
  return isSameChat && shown.sender.isMentioned === true && !sender.isMentioned;
}

/**
 * Shows a banner in place of the one on screen, unless that is held or says more.
 * Resolves once the banner has gone: true when it was tapped.
 */
export async function showBanner(request: BannerRequest): Promise<boolean> {
  const shown = shownBanner.get();
  if (shown && (shown.isHeld || coversMention(request, shown))) return false;
  hideBanner();
  return new Promise((resolve) => {
    const leaveLater = () => setTimeout(() => banner.end(false), request.durationMs);
    let timer = leaveLater();
    let holds = 0;
    const banner: ShownBanner = {
      ...request,
      id: ++lastId,
      get isHeld() {
        return holds > 0;
      },
      isCutOff: false,
      hold() {
        clearTimeout(timer);
        holds++;
        return () => {
          holds--;
          if (holds === 0 && shownBanner.get() === banner) timer = leaveLater();
        };
      },
      end(wasTapped) {
        clearTimeout(timer);
        banner.isCutOff ||= wasTapped;
        if (shownBanner.get() === banner) shownBanner.set(undefined);
        if (wasTapped) {
          noteChoice();
          // Under open modals, the chat to which the banner leads couldn't be seen. It waits under a filled one.
          emitLocalEvent(EListners.closeAllModals, "filled");
        }
        resolve(wasTapped);
      },
    };
    shownBanner.set(banner);
  });
}
