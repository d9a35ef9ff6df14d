import { beforeEach, expect, test, vi } from "vitest";
import { createRoutes } from "./routes";

const output = (deviceId: string, label: string, groupId: string) => ({
  kind: "audiooutput",
  deviceId,
  label,
  groupId,
});

/** Where each sound was sent; the phone's own choice has no name. */
let heardOn: string[];

beforeEach(() => {
  heardOn = [];
  class Player {
    sinkId = "";
    async setSinkId(id: string) {
      this.sinkId = id;
    }
    async play() {
      heardOn.push(this.sinkId);
    }
  }
  vi.stubGlobal("Audio", Player);
  vi.stubGlobal("addEventListener", vi.fn());
  const devices = [
    output("default", "Default - Speakers", "b"),
    output("1", "Monitor", "a"),
    output("2", "Speakers", "b"),
  ];
  vi.stubGlobal("navigator", { mediaDevices: { enumerateDevices: async () => devices } });
});

test("each call begins where the phone puts its sound, which is named first", async () => {
  const routes = createRoutes();
  const [usual, other] = await routes.getAudioRoutes();
  expect([usual?.name, other?.name]).toEqual(["Speakers", "Monitor"]);
  if (other) await routes.setAudioRoute(other);
  const stream = {} as MediaStream;
  routes.play(stream);
  await expect.poll(() => heardOn).toEqual(["1"]);
  routes.forgetAudioRoute();
  routes.play(stream);
  await expect.poll(() => heardOn).toEqual(["1", ""]);
});
