import type { IncomingMessage } from "node:http";
import proxyAddress from "@fastify/proxy-addr";
import ipaddr from "ipaddr.js";
import { createCache } from "../cache";

/** A home is handed a whole /56 of IPv6, so all of it counts as one caller. */
const PREFIX_BYTES = 7;
/** A customer who asks for more is given a /48, or rents one: 256 homes. */
const NETWORK_BYTES = 6;

function prefixOf(address: string, bytes: number): string {
  const prefix = ipaddr.parse(address).toByteArray().fill(0, bytes);
  return `${ipaddr.fromByteArray(prefix)}/${bytes * 8}`;
}

/** What one owner may hold of the addresses that an address reader gives. */
export function networkOf(address: string): string {
  const [home = ""] = address.split("/");
  return ipaddr.IPv6.isValid(home) ? prefixOf(home, NETWORK_BYTES) : address;
}

/** A network of many homes may have so many times the share of an address. Then no home keeps the others out. */
const SHARES_OF_NETWORK = 2;

type Counted = readonly (readonly [name: string, part: number])[];

/** Each event asks, and to take an address apart costs more than most of what follows. */
const known = createCache<Counted>(10_000);

/** Under which names something of this address counts, and for how much of it. Of IPv4, an address is a network of its own. */
export function countedFor(address: string): Counted {
  const before = known.get(address);
  if (before) return before;
  const network = networkOf(address);
  const counted: [string, number][] = [[address, 1]];
  if (network !== address) counted.push([network, 1 / SHARES_OF_NETWORK]);
  known.set(address, counted);
  return counted;
}

/** Throws when an entry of `trustedProxies` is neither an address, a range nor the name of one. */
export function createAddressReader(trustedProxies: string[]) {
  const isTrusted = proxyAddress.compile(trustedProxies);

  return (request: IncomingMessage): string => {
    // From the socket back to the first hop that isn't ours. Nonsense counts for who passed it on.
    const hops = proxyAddress.all(request, isTrusted);
    const caller = hops.findLast((hop) => ipaddr.isValid(hop));
    if (!caller) return "unknown";
    const address = ipaddr.process(caller);
    if (address.kind() === "ipv4") return address.toString();
    return prefixOf(caller, PREFIX_BYTES);
  };
}
