/**
 * The first chat of a run, and the first row of the list, would wait until their code has been compiled, their type
 * loaded and their styles sorted. So a sample of each is drawn ahead, while nobody waits: it holds nothing of the
 * account, runs no effects, and is never seen.
 */
import { Activity, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { Provider } from "react-redux";
import { isAppLocked } from "@/core/appLock";
import { logFailure } from "@/core/debugLog";
import { appStore } from "@/core/store";
import { loadBubblesFor } from "@/ui/chat/session/bubbleLoaders";
import { MessageComponent } from "@/ui/home/rows/MessageComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { oncePageIsIdle } from "@/ui/kit/oncePageIsIdle";
import { tables } from "@/ui/shell/tables";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { toChatDetails, toConversation } from "@/wire/records/conversation";
import { friendProfileFrom } from "@/wire/records/friend";
import { messageFrom } from "@/wire/records/message";
import { tabs } from "./tabs";

/** To lay out more at once would hold up a digit or a tap. */
const ELEMENTS_AT_ONCE = 20;
const [ME, PARTNER] = ["0", "1"];
const CHAT = createChatID(ME, PARTNER);
const WORDS = "The quick brown fox jumps over the lazy dog, 0123456789 times.";

/** Drawn in slices, and only when React has nothing else to do. */
async function draw(content: ReactNode): Promise<HTMLElement> {
  const page = document.createElement("div");
  const drawn = new Promise((resolve) => {
    new MutationObserver((_, observer) => {
      observer.disconnect();
      resolve(undefined);
    }).observe(page, { childList: true });
  });
  const root = createRoot(page, {
    onUncaughtError: (error) => logFailure("Drawing a sample", error),
  });
  root.render(
    <Provider store={appStore}>
      <Activity mode="hidden">{content}</Activity>
    </Provider>,
  );
  await drawn;
  const copy = page.cloneNode(true) as HTMLElement;
  root.unmount();
  return copy;
}

/** The element in parts of a few elements each. */
function partsOf(element: Element): Element[] {
  if (element.querySelectorAll("*").length < ELEMENTS_AT_ONCE) return [element];
  return [element.cloneNode() as Element, ...[...element.children].flatMap(partsOf)];
}

async function layOut(sample: HTMLElement): Promise<void> {
  const column = document.querySelector(".column");
  const place = document.createElement("div");
  place.style.cssText = "position: absolute; inset: 0; visibility: hidden";
  for (const part of partsOf(sample)) {
    await oncePageIsIdle();
    if (part instanceof HTMLElement) part.style.removeProperty("display");
    place.replaceChildren(part);
    column?.append(place);
    place.getBoundingClientRect();
    place.remove();
  }
}

function sampleParams() {
  const messages = [ME, PARTNER].map((user, index) => {
    const time = String(Date.now() - index);
    const fields = { type: EMsgTypes.text, content: WORDS, user, isMine: user === ME };
    return messageFrom({ ...fields, id: index + 1, conversationId: CHAT, time, created: time });
  });
  return {
    chatId: CHAT,
    isGroup: false as const,
    chat: { ...toChatDetails({ chatId: CHAT }), messages },
    conv: {
      chatId: CHAT,
      creator: ME,
      otherUser: friendProfileFrom({ userNumber: PARTNER }),
      isSpam: {},
    },
    chatBackground: "default" as const,
    hasOlder: false,
    written: null,
    logTotalCount: 0,
    lastLogCreated: "",
    previousLogCreated: "",
    isFromMessageHome: true,
    isSpam: false,
    isFromSpam: false,
  };
}

/**
 * The tabs that are drawn behind the lock come into the document with the list. A browser reads the whole sprite for
 * their first icon, and keeps it only while something there uses it.
 */
async function keepPictures(): Promise<void> {
  const pictures = await draw(<Icon name="SettingsIcon" duotone />);
  pictures.style.cssText = "position: absolute; visibility: hidden; background: var(--art-home)";
  document.querySelector(".column")?.append(pictures);
}

/** The other tabs and the first photo would else be blank until their code is there. Whoever opens one hears of a failure. */
async function loadWhatIsNext(): Promise<void> {
  const { friendsNRequests, callLogs } = tabs;
  const photos = { load: () => loadBubblesFor([{ type: EMsgTypes.image }]) };
  for (const next of [photos, friendsNRequests.view, callLogs.view]) {
    await oncePageIsIdle();
    await Promise.allSettled([next.load()]);
  }
}

let isRehearsed = false;

/** Once for a run. Also loads the code of the chat screen, and what is opened most after that. */
export async function rehearse(): Promise<void> {
  const chat = tables.routes.chat?.view;
  if (isRehearsed || !chat) return;
  isRehearsed = true;
  await oncePageIsIdle();
  if (isAppLocked()) await keepPictures();
  const row = draw(<MessageComponent chat={toConversation({ chatId: CHAT })} />).then(layOut);
  const [Chat] = await Promise.all([chat.load(), row]);
  await layOut(await draw(<Chat params={sampleParams()} />));
  await loadWhatIsNext();
}
