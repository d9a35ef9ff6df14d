import type { IncomingMessage } from "node:http";
import proxyAddress from "@fastify/proxy-addr";
import ipaddr from "ipaddr.js";

/** A home is handed a whole /56 of IPv6, so all of it counts as one caller. */
const PREFIX_BYTES = 7;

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
    const prefix = address.toByteArray().fill(0, PREFIX_BYTES);
    return `${ipaddr.fromByteArray(prefix)}/${PREFIX_BYTES * 8}`;
  };
}
