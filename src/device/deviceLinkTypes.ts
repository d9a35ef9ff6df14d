import type { IceCandidate } from "@/wire/socket/calls";
import type { Negotiation } from "./callTypes";

/** The certificate by which a device proves who it is, on the channel to another device. */
export interface LinkIdentity {
  /** SHA-256 of its certificate, as a description names it: hex pairs with colons. */
  readonly fingerprint: string;
}

export interface LinkEvents {
  onCandidate(candidate: IceCandidate): void;
  /** The channel is open both ways. */
  onOpen(): void;
  onText(text: string): void;
  /** No way leads to the other device, or the channel has ended. Once, and not after `close`. */
  onLost(reason: string): void;
}

/** A connection to one other device, which carries one channel of texts, in order and without holes. */
export interface DeviceLink extends Negotiation {
  isOpen(): boolean;
  /** How many bytes were given to `send` and haven't left. */
  bytesWaiting(): number;
  /** Resolves when little is left waiting, or the channel has ended. */
  drained(): Promise<void>;
  /** False when the channel takes nothing. */
  send(text: string): boolean;
  close(): void;
}

export interface DeviceLinks {
  createIdentity(): Promise<LinkIdentity>;
  connect(
    configuration: RTCConfiguration,
    /** Exactly one of the two opens the channel. */
    options: { opensChannel: boolean; identity?: LinkIdentity },
    events: LinkEvents,
  ): DeviceLink;
  /** Keeps the screen on until what it returns is called. */
  keepAwake(): () => void;
}
