type Subscriber = (payload: unknown) => unknown;

/** Kept apart from the connection, so that they outlive it. */
const subscribers = new Map<string, readonly Subscriber[]>();

export function subscribersOf(eventName: string): readonly Subscriber[] {
  return subscribers.get(eventName) ?? [];
}

export function addSubscriber(eventName: string, callback: Subscriber): void {
  subscribers.set(eventName, [...subscribersOf(eventName), callback]);
}

/** Replaces the event's earlier subscribers. The app's own handling of the event goes on. */
export function listenSocketEvent(eventName: string, callback: Subscriber): void {
  subscribers.set(eventName, [callback]);
}

export function removeSocketEvent(eventName: string): void {
  subscribers.delete(eventName);
}
