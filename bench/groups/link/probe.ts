/*
 * Holds the steps that phone and laptop take for a link and for its plain counterpart. `link`
 * records the configuration and the texts of the app's own transfer. Then the phone calls
 * `offerBare`, the laptop `answerBare` with that offer, and the phone `sendBare` with the answer.
 * The recording and the current channel live in module variables, so a page can do only one
 * transfer at a time.
 */
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { admitOwner } from "@/core/ownerHere";
import { typed } from "@/core/typed";
import { dbService } from "@/db";
import { getDB } from "@/db/engine/connection";
import { type DeviceLink, device } from "@/device";
import { awaitLink } from "@/devicelink/newDevice";
import { linkDevice } from "@/devicelink/phone";
import { rawSend } from "@/devicelink/transfer";
import { createChatID } from "@/wire/chatId";
import { withoutChangeLog } from "../../bareEngine";

const FIRST_FRIEND = 200_000_000;
const MESSAGES_EACH = 500;
const TEXT =
  "Are we still on for tomorrow? I can be there a little after seven, unless the train is late.";

/** The pages of one machine share its clock. */
const now = () => performance.timeOrigin + performance.now();

/** Stores more messages in each chat than its object holds. */
export async function fill(chats: number): Promise<void> {
  const me = currentUserNumber();
  const connection = await getDB();
  for (let index = 0; index < chats; index++) {
    const friend = String(FIRST_FRIEND + index);
    const chatId = createChatID(me, friend);
    await dbService.addConversation({ chatId, chatContainIDs: [me, friend], updated: index });
    // One statement writes all 500 messages of a chat, so 100 chats hold 50,000.
    await connection.execute({
      sql: `WITH RECURSIVE counter(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM counter LIMIT ?)
        INSERT INTO messages (isMessageFor, conversationId, created, time, type, messageType, content,
          user, isMine, isMsgSent, renderTime, isMessageDelivered)
        SELECT ?, ?, 1600000000000 + n, 1600000000000 + n, 'text', 'normal', ?, ?, 0, 1, 1, 1
        FROM counter`,
      params: [MESSAGES_EACH, me, chatId, TEXT, friend],
    });
  }
}

/**
 * Resolves with the first value `awaitLink` hands over, as a promise ignores later ones.
 */
export const showCode = () => new Promise<string>((resolve) => awaitLink(resolve));

let sent: string[] = [];
let configuration: RTCConfiguration = {};

/**
 * Whichever event comes first decides, so a failed link rejects with its reason.
 */
function ended(): Promise<void> {
  return new Promise((resolve, reject) => {
    subscribeTo(EListners.dataTransferCompleted, () => resolve());
    subscribeTo(EListners.syncFailed, ({ reason }) => reject(new Error(reason)));
  });
}

/** From the first byte on the channel until the other device has said that it holds all. */
export async function link(code: string): Promise<number> {
  sent = [];
  let startedAt = 0;
  const { connect } = device.deviceLinks;
  // Wraps the app's `connect` for this link, to note the configuration and each text on its way
  // out. The texts still go through the real channel.
  device.deviceLinks.connect = (given, ...rest) => {
    configuration = given;
    const channel = connect(given, ...rest);
    return {
      ...channel,
      send(text) {
        // Only the first text sets the time, so connecting isn't counted.
        startedAt ||= now();
        sent.push(text);
        return channel.send(text);
      },
    };
  };
  // Subscribes before the link begins, so that an early event isn't missed.
  const end = ended();
  admitOwner(currentUserNumber(), typed("the PIN"));
  linkDevice(code);
  await end;
  device.deviceLinks.connect = connect;
  return now() - startedAt;
}

export const relay = () => configuration;

let channel: DeviceLink | undefined;
let opened: Promise<void> | undefined;
let received: Promise<number> | undefined;

/** One end of a plain channel by way of the relay. Its description holds all its candidates. */
async function openBare(given: RTCConfiguration, isFirst: boolean, offer?: string) {
  const found: string[] = [];
  // A promise runs its executor at once, so `finish` and `announce` are the real resolvers before
  // the channel can call them.
  let finish = (_: number) => {};
  received = new Promise((resolve) => {
    finish = resolve;
  });
  const texts: string[] = [];
  let announce = () => {};
  opened = new Promise((resolve) => {
    announce = resolve;
  });
  channel = device.deviceLinks.connect(
    given,
    { opensChannel: isFirst },
    {
      onCandidate: ({ candidate }) => void found.push(candidate),
      onOpen: announce,
      onText(text) {
        // Nothing is inserted until the closing "end" has come. The time is taken after the
        // insert, so it covers both transfer and storing.
        if (text !== "end") texts.push(text);
        else void insertBare(texts).then(() => finish(now()));
      },
      onLost: () => {},
    },
  );
  // The end that was given an offer answers it, and the other one makes the offer.
  const own = offer
    ? await channel.receive({ type: "offer", sdp: offer })
    : await channel.createOffer();
  // The result is handed over in one piece, so it waits for a candidate to go with the
  // description.
  while (found.length === 0) await new Promise((resolve) => setTimeout(resolve, 5));
  return { sdp: own?.sdp ?? "", candidates: found };
}

type Way = Awaited<ReturnType<typeof openBare>>;

const add = (candidates: string[]) => {
  // `openBare` keeps only the text of a candidate, so the section it belongs to is named here.
  for (const candidate of candidates) channel?.addCandidate({ candidate, sdpMid: "0" });
};

export const offerBare = () => openBare(configuration, true);
export async function answerBare(given: RTCConfiguration, { sdp, candidates }: Way): Promise<Way> {
  const way = await openBare(given, false, sdp);
  // WebRTC refuses candidates before the remote description is set, which `openBare` has done by
  // now.
  add(candidates);
  return way;
}

/** Sends the same bytes once more. Resolves with when it began. */
export async function sendBare({ sdp, candidates }: Way): Promise<number> {
  await channel?.receive({ type: "answer", sdp });
  add(candidates);
  // The clock starts with an open channel, as it does in `link`.
  await opened;
  const startedAt = now();
  for (const text of [...sent, "end"]) if (channel) await rawSend(channel, text);
  return startedAt;
}

/**
 * Belongs to the latest `openBare` in this page, and is undefined before the first.
 */
export const bareStoredAt = () => received;

async function insertBare(texts: string[]): Promise<void> {
  const connection = await getDB();
  // Texts without messages add no rows: three texts with 500, none and 200 messages give 700.
  const rows = texts.map((text) => JSON.parse(text)).flatMap((it) => it.data?.messages ?? []);
  // The first row names the columns for all, so there must be at least one. Without `id`, the
  // table numbers the rows itself.
  const columns = Object.keys(rows[0]).filter((column) => column !== "id");
  // An array in a template joins with commas, so columns a and b give "(a,b) VALUES (?,?)".
  const sql = `INSERT INTO messages (${columns}) VALUES (${columns.map(() => "?")})`;
  await withoutChangeLog(connection, () =>
    connection.transaction(
      rows.map((row) => ({ sql, params: columns.map((column) => row[column]) })),
    ),
  );
}

/** Empties the table, so that the same messages can be inserted again. */
export async function emptyMessages(): Promise<void> {
  await (await getDB()).execute({ sql: "DELETE FROM messages" });
}
