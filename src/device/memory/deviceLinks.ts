/** Links without a network, for tests: devices of one process find each other by their descriptions. */
import type { DeviceLinks, LinkEvents } from "../types";

interface Side {
  events: LinkEvents;
  fingerprint: string;
  other?: Side;
  isOpen: boolean;
  hasEnded: boolean;
}

/**
 * Shared by the devices of a process, so that one finds the other's side by the id in its
 * description.
 */
const sides = new Map<string, Side>();
let lastId = 0;

export interface LinkControls {
  /** Cuts the channels of this device, as a kill or a lost line does. Both ends notice. */
  cutDeviceLinks(): void;
}

/**
 * Tells this side that its channel is gone. `hasEnded` makes that happen once, and also stops the
 * two sides from ending each other in circles.
 */
function lose(side: Side): void {
  if (side.hasEnded) return;
  end(side);
  side.events.onLost("the test cut it");
}

/**
 * Ends this side without telling its own `onLost`, which is why `close` uses it directly. The
 * other side learns of it a microtask later, through `lose`.
 */
function end(side: Side): void {
  side.hasEnded = true;
  side.isOpen = false;
  const { other } = side;
  if (other) queueMicrotask(() => lose(other));
}

export function createMemoryDeviceLinks(): { deviceLinks: DeviceLinks } & LinkControls {
  const own = new Set<Side>();
  return {
    cutDeviceLinks: () => own.forEach(lose),
    deviceLinks: {
      keepAwake: () => () => {},
      createIdentity: async () => ({ fingerprint: `AA:${String(++lastId).padStart(8, "0")}` }),

      connect(_configuration, { identity }, events) {
        const id = `link ${++lastId}`;
        const fingerprint = identity?.fingerprint ?? "BB:00";
        const side: Side = { events, fingerprint, isOpen: false, hasEnded: false };
        own.add(side);
        sides.set(id, side);
        const sdp = `v=${id}\na=fingerprint:sha-256 ${fingerprint}\n`;

        function meet(other: Side | undefined): void {
          if (!other) throw new Error("Nobody has sent this description");
          side.other = other;
          // The side that receives the offer points to the other first, and stops here. When the
          // offering side receives the answer, both point to each other and the channel opens.
          if (other.other !== side) return;
          for (const one of [side, other]) {
            one.isOpen = true;
            // Put off until both sides are open, so that a text sent from within `onOpen` gets
            // through.
            queueMicrotask(() => one.events.onOpen());
          }
        }

        return {
          async createOffer() {
            events.onCandidate({ candidate: `${id} typ relay` });
            return { type: "offer", sdp };
          },
          async receive(description) {
            // Finds the id in the first line of the description: "v=link 3" gives "link 3".
            meet(sides.get(/^v=(.*)$/m.exec(description.sdp)?.[1] ?? ""));
            return description.type === "offer" ? { type: "answer", sdp } : undefined;
          },
          addCandidate() {},
          isOpen: () => side.isOpen,
          bytesWaiting: () => 0,
          drained: async () => {},
          send(text) {
            if (!side.isOpen) return false;
            const { other } = side;
            // A text sent just before `close` still arrives, as its microtask was queued ahead of
            // the one that ends the other side.
            queueMicrotask(() => other?.isOpen && other.events.onText(text));
            return true;
          },
          close: () => end(side),
        };
      },
    },
  };
}
