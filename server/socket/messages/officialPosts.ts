/** Sends what an operator has posted in an official account's name, by way of `server/officialPost.ts`. */
import { randomUUID } from "node:crypto";
import { EMsgTypes, EPushSecret, EPushTypes } from "@/wire/enums";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { Refusal } from "../../refusal";
import type { OfficialPost, Outcome } from "../../store/officialPosts";
import { SECOND } from "../../time";
import type { Hub } from "../hub";
import { type Audience, findPair, hearsOfficial, memberIn, type Pair } from "../post/gate";
import { showChat } from "./chats";
import { controlMessage, envelopeOf } from "./messages";

const LOOK_EVERY = SECOND;
/** Everybody's phones and push services get it at this pace, so that the server has time for all else. */
const AT_ONCE = 25;
const REST = 50;
const OURS: ReadonlySet<string> = new Set(Object.values(OFFICIAL_NUMBERS));

/** For a phone that has erased the chat, or has never had one with this account. */
function bringChat(hub: Hub, { from, to, chatId, chat }: Pair<Audience["sender"]>, it: Audience) {
  if (chat && !memberIn(chat, to).isDeleted) return;
  const { conversations } = hub.store;
  conversations.open(from.account, to);
  conversations.updateMember(chatId, to, { isDeleted: false, isFriend: true });
  // By it a tapped notification finds the chat.
  if (!chat?.pushId) conversations.setPushId(chatId, `${EPushSecret.CHAT}_${randomUUID()}`);
  const opened = conversations.find(to, chatId);
  if (opened) showChat(hub, it, opened);
}

type Message = ReturnType<typeof controlMessage>;

function sendTo(
  hub: Hub,
  to: string,
  { author, receiver }: OfficialPost,
  message: Message,
): Outcome {
  const { store, post, pushes } = hub;
  if (store.devices.holding(to).length === 0) return "absent";
  const pair = findPair(store, { account: author, address: "" }, to);
  const audience = pair && hearsOfficial(pair);
  const wantsNews = receiver !== null || store.accounts.get(to).profile.enableMkt;
  if (!audience || !wantsNews) return "declined";
  bringChat(hub, pair, audience);
  store.conversations.touch(pair.chatId, Number(message.created));
  try {
    post.deliver(audience, envelopeOf(author, to, message));
  } catch (error) {
    if (error instanceof Refusal && error.data.statusCode === "inbox_full") return "full";
    throw error;
  }
  pushes.ofMessage(audience, { type: EPushTypes.Message, created: message.created });
  return "sent";
}

/** Sends the next part of what waits. How far it got is stored with it, so nobody gets it twice. */
function sendSome(hub: Hub): void {
  const { officialPosts } = hub.store;
  const post = officialPosts.next();
  if (!post) return;
  const { receiver, servedUpTo, content } = post;
  const receivers = receiver ? [receiver] : officialPosts.receiversAfter(servedUpTo, AT_ONCE);
  const message = controlMessage(hub, EMsgTypes.text, content);
  const outcomes = { ...post.outcomes };
  for (const to of receivers) {
    if (!OURS.has(to)) outcomes[sendTo(hub, to, post, message)] += 1;
  }
  const isLast = receiver !== null || receivers.length < AT_ONCE;
  officialPosts.note({
    ...post,
    outcomes,
    servedUpTo: receivers.at(-1) ?? servedUpTo,
    endedAt: isLast ? Date.now() : null,
  });
}

/** Gives the way to stop. What is left then goes out after the next start. */
export function sendOfficialPosts(hub: Hub): () => void {
  const { store, turns, settings } = hub;
  let next: NodeJS.Timeout;

  function fail(error: unknown): void {
    settings.reportFault("Posting for an official account", error);
  }

  /** Almost never, and a mere look needs no turn. */
  function isAnyWaiting(): boolean {
    try {
      return store.officialPosts.next() !== null;
    } catch (error) {
      fail(error);
      return false;
    }
  }

  function look(): void {
    if (!isAnyWaiting()) {
      next = setTimeout(look, LOOK_EVERY);
      return;
    }
    let pause = REST;
    turns.take({
      what: "sendSome",
      work: () => sendSome(hub),
      onFailure(error) {
        pause = LOOK_EVERY;
        fail(error);
      },
      onEnd() {
        next = setTimeout(look, pause);
      },
    });
  }

  next = setTimeout(look, LOOK_EVERY);
  return () => clearTimeout(next);
}
