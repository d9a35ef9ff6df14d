import { randomBytes } from "node:crypto";
import type { CallSettings } from "../callSettings";
import { type Settings, StartError } from "../settings";
import { startBuiltInRelay } from "./builtIn";
import { credentialsFor, type RelayServer } from "./credentials";

export interface Relay {
  /** What `user` needs to use the relay: an account's phones, for a week unless `life` says less. */
  serversFor(user: string, life?: number): RelayServer[];
  stop(): Promise<void>;
}

async function startBuiltIn(calls: CallSettings, log: Settings["log"]): Promise<Relay> {
  const { relayAddress: address, relayPort: port } = calls;
  const secret = randomBytes(32).toString("hex");
  try {
    const onError = (error: Error) => log(`The relay for calls: ${error.message}`);
    const relay = await startBuiltInRelay({ address, port, secret, onError });
    const urls = [`turn:${address}:${relay.port}?transport=udp`];
    return {
      serversFor: (user, life) => [credentialsFor(urls, secret, user, life)],
      stop: relay.stop,
    };
  } catch (cause) {
    const reason = cause instanceof Error ? cause.message : String(cause);
    throw new StartError(
      `The relay for calls can't listen on ${address} (${reason}). Check YARVO_RELAY_ADDRESS and YARVO_RELAY_PORT.`,
    );
  }
}

/** The relay of the settings, or the built-in one, which goes up and down with the server. */
export async function startRelay({ calls, log }: Settings): Promise<Relay> {
  if (!calls.outsideRelay) return startBuiltIn(calls, log);
  const { urls, secret } = calls.outsideRelay;
  return {
    serversFor: (user, life) => [credentialsFor(urls, secret, user, life)],
    stop: async () => {},
  };
}
