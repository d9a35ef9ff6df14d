import type { AudioRoute, Unsubscribe } from "../../types";

/** Nothing but its name tells a headset from the phone's own speakers. */
export function outputType(label: string): AudioRoute["type"] {
  if (/bluetooth|hands-?free|airpods|buds/i.test(label)) return "Bluetooth";
  return /head(set|phone)|earphone/i.test(label) ? "Headset" : "Speaker";
}

const SPEAKER: AudioRoute = { name: "Speaker", type: "Speaker" };

/** Where the sound of calls goes. */
export function createRoutes() {
  const players = new Set<HTMLAudioElement>();
  let sinkId = "";

  /** The phone's own choice first. */
  async function outputs(): Promise<MediaDeviceInfo[]> {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const named = devices.filter(({ kind, label }) => kind === "audiooutput" && label);
    const usual = named.find(({ deviceId }) => deviceId === "default");
    const isUsual = ({ groupId }: MediaDeviceInfo) => Number(groupId === usual?.groupId);
    // These two names stand for one of the other outputs.
    return named
      .filter(({ deviceId }) => !["default", "communications"].includes(deviceId))
      .sort((one, other) => isUsual(other) - isUsual(one));
  }

  return {
    async getAudioRoutes(): Promise<AudioRoute[]> {
      const routes = (await outputs()).map(({ label }) => ({
        name: label,
        type: outputType(label),
      }));
      return routes.length > 0 ? routes : [SPEAKER];
    },

    async setAudioRoute({ name }: AudioRoute): Promise<void> {
      sinkId = (await outputs()).find(({ label }) => label === name)?.deviceId ?? "";
      await Promise.all([...players].map((player) => player.setSinkId?.(sinkId)));
    },

    forgetAudioRoute(): void {
      sinkId = "";
    },

    onAudioRoutesChanged(listener: () => void): Unsubscribe {
      navigator.mediaDevices.addEventListener("devicechange", listener);
      return () => navigator.mediaDevices.removeEventListener("devicechange", listener);
    },

    /** Plays the sound until the result is called. */
    play(stream: MediaStream): () => void {
      const player = new Audio();
      player.srcObject = stream;
      players.add(player);
      // A browser that holds the sound back plays it at the next touch.
      const start = () => void player.play().catch(() => {});
      const chosen = sinkId && player.setSinkId?.(sinkId).catch(() => {});
      void Promise.resolve(chosen).then(start);
      addEventListener("pointerdown", start, { once: true });
      return () => {
        removeEventListener("pointerdown", start);
        players.delete(player);
        player.srcObject = null;
      };
    },
  };
}

export type Routes = ReturnType<typeof createRoutes>;
