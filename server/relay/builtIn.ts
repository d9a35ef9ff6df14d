/**
 * The built-in relay, for calls between phones that can't reach each other. It passes packets on only
 * between its own live allocations, so it is no way to any other host or port.
 *
 * `turn-server` is unsafe as it comes: each setting and listener below closes a hole, and has a test.
 */
import { createSocket, type Socket } from "node:dgram";
import { once } from "node:events";
import { type Address, type Allocation, type Socket as Client, createServer } from "turn-server";
import { recordFrom } from "@/wire/json";
import { createTally } from "../tally";
import { SECOND } from "../time";
import { userIn } from "./credentials";

const REALM = "yarvo";
/** A phone has one for each of its networks, and those of a killed one live on for minutes. */
const MOST_ALLOCATIONS_EACH = 48;
/** Of some 16,000 ports. Accounts cost nothing, and whoever has hundreds mustn't keep all others from calling. */
const MOST_BEHIND_ADDRESS = 4096;
/** A phone asks for its allocation at once. What doesn't is junk, and costs memory. */
const ALLOCATES_WITHIN = 5 * SECOND;

interface Options {
  address: string;
  port: number;
  secret: string;
  mostBehindAddress?: number;
  /** Also for what strangers send, so it is no fault of ours. */
  onError(error: Error): void;
}

export interface BuiltInRelay {
  port: number;
  /** How many client addresses the relay keeps something for. */
  countClients(): number;
  stop(): Promise<void>;
}

type Decide = (isAllowed: boolean) => void;

interface AllocationRequest {
  username: string;
  source: Address;
  /** Set when a second port is to be kept free. No browser asks for that. */
  evenPort: unknown;
}

/** Only UDP: over TCP the package stalls Chromium, and can't end what idles. */
async function listen(address: string, port: number): Promise<Socket> {
  const socket = createSocket("udp4");
  socket.bind({ address, port, exclusive: true });
  await once(socket, "listening");
  return socket;
}

export async function startBuiltInRelay(options: Options): Promise<BuiltInRelay> {
  const { address, secret, mostBehindAddress = MOST_BEHIND_ADDRESS, onError } = options;
  const socket = await listen(address, options.port);
  const relay = createServer({
    socket,
    // Without a prototype, or the user "constructor" needs no secret.
    auth: { mechanism: "long-term", realm: REALM, secret, credentials: Object.create(null) },
    relay: { ip: address, externalIp: address },
    allowLoopback: true,
  });

  // The package counts by the whole name, of which an account gets another with each connection.
  const held = createTally();
  relay.on(
    "beforeAllocate",
    ({ username, source, evenPort }: AllocationRequest, decide: Decide) => {
      const user = userIn(username);
      const isAllowed =
        evenPort === null &&
        held.of(user) < MOST_ALLOCATIONS_EACH &&
        held.of(source.ip) < mostBehindAddress;
      if (isAllowed) for (const owner of [user, source.ip]) held.add(owner, 1);
      decide(isAllowed);
    },
  );

  const ports = new Set<number>();
  const isAllocation = ({ ip, port }: Address) => ip === address && ports.has(port);
  relay.on("allocate", (_client: Client, { relayAddress }: Allocation) => {
    ports.add(relayAddress.port);
  });
  relay.on("allocate:expired", (client: Client, { relayAddress, username }: Allocation) => {
    ports.delete(relayAddress.port);
    const { ip } = recordFrom(client.getSession().context.source);
    for (const owner of [userIn(username ?? ""), String(ip)]) held.add(owner, -1);
  });
  relay.on("connection", (client) => {
    const isJunk = () => !client.getSession().getAllocation();
    setTimeout(() => isJunk() && client.close(), ALLOCATES_WITHIN).unref();
  });

  // An answer that comes late counts as yes. A permission names no port, so its packets are judged.
  relay.on("beforePermission", ({ peer }: { peer: Address }, decide: Decide) =>
    decide(peer.ip === address),
  );
  for (const step of ["beforeChannelBind", "beforeRelay"]) {
    relay.on(step, ({ peer }: { peer: Address }, decide: Decide) => decide(isAllocation(peer)));
  }
  relay.on("beforeConnect", (_info: unknown, decide: Decide) => decide(false));
  // Without a listener a stranger's packet ends the process.
  relay.on("error", onError);
  socket.on("error", onError);
  socket.on("message", relay.handlePacket);

  return {
    port: socket.address().port,
    countClients: relay.getClientCount,
    async stop() {
      await new Promise<void>((resolve) => relay.stop(resolve));
      await new Promise<void>((resolve) => socket.close(resolve));
    },
  };
}
