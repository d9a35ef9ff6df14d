import { isTokenDue } from "@/api/requests/userToken";
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { inBackground, logFailure, writeLogToFile } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { EScoketEvents } from "@/wire/enums";
import { initPayloadShape } from "@/wire/socket/init";
import { NETWORK_FULL } from "@/wire/socket/line";
import { checked } from "@/wire/socket/shapes";
import { earlierListsMerged, expectConversations } from "../incoming/conversations";
import { stopHeartbeat } from "../incoming/heartbeat";
import { holdConfiguration } from "../incoming/heldConfiguration";
import { completeInit, type HeldEntries, heldEntries } from "../incoming/heldEntries";
import { startOnlineState } from "../incoming/init";
import { routeServerEvent } from "../incoming/routes";
import { type Answer, createLink, type Link, SocketDownError } from "../link/link";
import { openOutbox } from "../outgoing/outbox";
import { buildSocketAuth } from "./handshake";
import { markConnected, markDown } from "./status";
import { refreshToken } from "./token";

/** Generous: `INIT` lists every chat, and giving up only starts that download again. */
const INIT_DEADLINE_MS = 60_000;

/**
 * The events that tell this device that it has lost the account, and may have to erase it. The
 * server doesn't repeat them later.
 */
const LAST_WORDS: readonly string[] = [
  EScoketEvents.DEVICE_CHANGED_EVENT,
  EScoketEvents.LOGOUTUSER,
];

export type Failure = "dropped" | "serverLeft" | "turnedAway" | "tokenRefused" | "refreshFailed";

function failureOf(reason: string, isGoodbye: boolean): Failure {
  if (reason === NETWORK_FULL) return "turnedAway";
  return isGoodbye ? "serverLeft" : "dropped";
}

/** One try at being online, from the token check until its connection ends. */
export interface Attempt {
  readonly account: string;
  /** Resolves at `INIT`, with whether the account has enough chats to show their sync. */
  readonly online: Promise<boolean>;
  end(): void;
}

export interface AttemptOptions {
  /**
   * Connects only to say something before the account is left. Nothing is taken in: it would stay
   * behind on a phone that has just been emptied, or go with what is erased next. The server keeps
   * all of it but `LAST_WORDS`.
   */
  isFarewell?: boolean;
}

/** `onFailure` is called at most once, and never after `end`. By then the attempt has ended. */
export function startAttempt(
  account: string,
  onFailure: (failure: Failure) => void,
  { isFarewell = false }: AttemptOptions = {},
): Attempt {
  let link: Link | undefined;
  let openedAt = 0;
  let held: HeldEntries = new Map();
  let hasEnded = false;
  let initDeadline: ReturnType<typeof setTimeout> | undefined;
  let settle: { resolve(hasConversations: boolean): void; reject(error: Error): void };
  const online = new Promise<boolean>((resolve, reject) => {
    settle = { resolve, reject };
  });

  function end(reason = "The connection was closed", failure?: Failure): void {
    if (hasEnded) return;
    hasEnded = true;
    clearTimeout(initDeadline);
    link?.close();
    stopHeartbeat();
    markDown(failure === "turnedAway" ? failure : "connecting");
    settle.reject(new SocketDownError(reason));
  }

  function fail(failure: Failure, reason: unknown): void {
    if (hasEnded) return;
    writeLogToFile(`The connection failed: ${String(reason)}`);
    end(`The connection failed: ${String(reason)}`, failure);
    onFailure(failure);
  }

  /** A fault of ours must not pass for a bad line, or the connection would be tried again for ever, unheard. */
  const failBy = (failure: Failure) => (error: unknown) => {
    if (!hasEnded) logFailure("Connecting", error);
    fail(failure, error);
  };

  function onInit(payload: unknown): void {
    const init = checked(initPayloadShape, payload);
    if (!init) {
      fail("dropped", "INIT is malformed");
      return;
    }
    clearTimeout(initDeadline);
    if (!isFarewell) holdConfiguration(account, init.data.configuration);
    // The sign-in is over only now that the server has acted on it. A connection with a refused
    // token doesn't count, nor one that is shown no chats yet, or takes nothing in.
    const isSignInOver = !isFarewell && !isSecondStepOwed(corvelService.get());
    settle.resolve(!isFarewell && startOnlineState(completeInit(init, held, account), openedAt));
    if (!isSignInOver) return;
    prefs.servedAt.of(account).set(init.data.timestamp);
    inBackground("Ending the sign-in", endSignIn());
  }

  /** Waits until the app has taken in what was erased meanwhile. One that is closed before is told of it again. */
  async function endSignIn(): Promise<void> {
    await earlierListsMerged();
    if (currentUserNumber() === account) prefs.isFirstTimeLogin.of(account).remove();
  }

  function onEvent(from: Link, eventName: string, payload: unknown, answer?: Answer): void {
    // What was meant for one account must not reach the data of the next.
    if (currentUserNumber() !== account) fail("dropped", "the account has changed");
    else if (eventName === EScoketEvents.INVALID_TOKEN) fail("tokenRefused", "token refused");
    else if (eventName === EScoketEvents.INIT) onInit(payload);
    else if (!isFarewell || LAST_WORDS.includes(eventName)) {
      routeServerEvent(eventName, payload, from, answer);
    }
  }

  async function connect(): Promise<void> {
    if (isTokenDue()) await refreshToken().catch(failBy("refreshFailed"));
    const created = await createLink(account);
    if (hasEnded) return;
    link = created;
    writeLogToFile("Client init process");
    openedAt = Date.now();
    held = heldEntries(account);
    created.open(buildSocketAuth(account, held), {
      onConnect() {
        initDeadline = setTimeout(() => fail("dropped", "no INIT came"), INIT_DEADLINE_MS);
        expectConversations(online);
        openOutbox(created, online);
        markConnected();
      },
      onEvent: (...event) => onEvent(created, ...event),
      onDrop: (reason, isGoodbye) => fail(failureOf(reason, isGoodbye), reason),
    });
  }

  connect().catch(failBy("dropped"));
  return { account, online, end: () => end() };
}
