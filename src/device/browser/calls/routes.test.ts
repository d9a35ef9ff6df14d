/*
 * Checks the names, the order and the choice of sound outputs against a made-up list of devices.
 * `Player` stands in for the browser's `Audio` and notes in `heardOn` which output was set when it
 * began to play. That makes visible whether a call follows the chosen route or the phone's own.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createMemoryDevice } from "../../memory";
import { createSound } from "../phone/sound";
import { createRoutes } from "./routes";

const output = (deviceId: string, label: string, groupId: string) => ({
  kind: "audiooutput",
  deviceId,
  label,
  groupId,
});

const setOutputs = (devices: object[]) =>
  vi.stubGlobal("navigator", { mediaDevices: { enumerateDevices: async () => devices } });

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
  // `play` also waits for a touch on the global object, which needs this function to exist.
  vi.stubGlobal("addEventListener", vi.fn());
  // "default" shares group "b" with the speakers, so they are sorted before the monitor although
  // they are listed after it.
  const devices = [
    output("default", "Default - Speakers", "b"),
    output("1", "Monitor", "a"),
    output("2", "Speakers", "b"),
  ];
  setOutputs(devices);
});

test("a headset is known by the same names to calls and to voice notes", async () => {
  setOutputs([output("1", "Ben's Buds", "a")]);
  expect(await createRoutes().getAudioRoutes()).toEqual([
    { name: "Ben's Buds", type: "Bluetooth" },
  ]);
  const sound = createSound(createMemoryDevice().files);
  expect(await sound.getConnectedAudioDevice()).toBe("Ben's Buds");
});

test("each call begins where the phone puts its sound, which is named first", async () => {
  const routes = createRoutes();
  const [usual, other] = await routes.getAudioRoutes();
  expect([usual?.name, other?.name]).toEqual(["Speakers", "Monitor"]);
  if (other) await routes.setAudioRoute(other);
  const stream = {} as MediaStream;
  routes.play(stream);
  await expect.poll(() => heardOn).toEqual(["1"]);
  // Changes nothing for the first player. The second finds no chosen output, so `setSinkId` isn't
  // called and its `sinkId` stays as it was created.
  routes.forgetAudioRoute();
  routes.play(stream);
  await expect.poll(() => heardOn).toEqual(["1", ""]);
});
