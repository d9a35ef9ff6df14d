declare const carries: unique symbol;

/** The name of a channel, which also tells the compiler what travels on it. */
export type Channel<Payload = void> = string & {
  readonly [carries]: (payload: Payload) => Payload;
};

export type ListenerId = number;

export function channel<Payload = void>(name: string): Channel<Payload> {
  return name as Channel<Payload>;
}

type Listener = (payload: never) => void;

const listenersByChannel = new Map<string, Map<ListenerId, Listener>>();
const channelByListener = new Map<ListenerId, string>();
let lastListenerId = 0;

/**
 * Calls the channel's listeners in the order they joined, before it returns. One that joins during
 * an emission misses it, one that leaves is spared it, and one that throws stops nobody else.
 */
export function emitLocalEvent<Payload>(
  name: Channel<Payload>,
  ...[payload]: undefined extends Payload ? [NoInfer<Payload>?] : [NoInfer<Payload>]
): void {
  const listeners = listenersByChannel.get(name);
  if (!listeners) return;
  for (const [id, listener] of [...listeners]) {
    try {
      if (listeners.has(id)) listener(payload as never);
    } catch (error) {
      reportError(error);
    }
  }
}

export function listenLocalEvent<Payload>(
  name: Channel<Payload>,
  callback: (payload: Payload) => void = () => {},
): ListenerId {
  const id = ++lastListenerId;
  const listeners = listenersByChannel.get(name) ?? new Map<ListenerId, Listener>();
  listenersByChannel.set(name, listeners.set(id, callback));
  channelByListener.set(id, name);
  return id;
}

export function removeLocalEvent(id: ListenerId): void {
  const name = channelByListener.get(id);
  if (name === undefined) return;
  channelByListener.delete(id);
  const listeners = listenersByChannel.get(name);
  listeners?.delete(id);
  // Channels are made for single messages too, so empty ones must not pile up.
  if (listeners?.size === 0) listenersByChannel.delete(name);
}

/** `listenLocalEvent` in the shape that effects want: the result ends the subscription. */
export function subscribeTo<Payload>(
  name: Channel<Payload>,
  callback: (payload: Payload) => void,
): () => void {
  const id = listenLocalEvent(name, callback);
  return () => removeLocalEvent(id);
}

/** Ends several subscriptions with one call. */
export function allOf(...stops: (() => void)[]): () => void {
  return () => {
    for (const stop of stops) stop();
  };
}
