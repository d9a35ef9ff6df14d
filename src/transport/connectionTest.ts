import { CONNECTION_TEST_PATH, CONNECTION_TEST_PING } from "@/wire/socket/connectionTest";

const PING_EVERY_MS = 5000;

/** Measures the way to a server on a line of its own, until the result is called. */
export async function startPings(url: string, onAnswer: (ms: number) => void): Promise<() => void> {
  const { io } = await import("socket.io-client");
  const socket = io(url, {
    path: CONNECTION_TEST_PATH,
    transports: ["websocket", "polling"],
    tryAllTransports: true,
    reconnectionDelay: 500,
    forceNew: true,
  });
  let timer: ReturnType<typeof setInterval> | undefined;

  function ping(): void {
    // Offline, the client would keep the ping for the next connection, and its answer would measure the outage.
    if (!socket.connected) return;
    const sentAt = performance.now();
    socket.emit(CONNECTION_TEST_PING, null, () => onAnswer(performance.now() - sentAt));
  }
  socket.on("connect", () => {
    clearInterval(timer);
    timer = setInterval(ping, PING_EVERY_MS);
  });
  return () => {
    clearInterval(timer);
    socket.disconnect();
  };
}
