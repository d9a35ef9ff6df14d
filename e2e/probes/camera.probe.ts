import { EAllModals, emitModalData } from "@/core/modals";
import { dbService } from "@/db";

export { openChatWith } from "./composer.probe";
export { storedFiles } from "./pictures.probe";

const tracks: MediaStreamTrack[] = [];
const settings: object[] = [];
let failure = "";

/** Large pictures can't be encoded in time where many tests share a machine. */
const SMALL = { width: 640, height: 360 };

/** Gives the cameras a torch and a zoom, which the browser's made-up ones lack. */
export function watchCamera(): void {
  const { mediaDevices } = navigator;
  const open = mediaDevices.getUserMedia.bind(mediaDevices);
  mediaDevices.getUserMedia = async (constraints) => {
    if (failure) throw new DOMException("As the test wants it", failure);
    const video = typeof constraints?.video === "object" && { ...constraints.video, ...SMALL };
    const stream = await open(video ? { ...constraints, video } : constraints);
    for (const track of stream.getTracks()) {
      const abilities = track.getCapabilities();
      track.getCapabilities = () => ({ ...abilities, torch: true, zoom: { min: 1, max: 4 } });
      track.applyConstraints = async (wish) => {
        settings.push(...(wish?.advanced ?? []));
      };
    }
    tracks.push(...stream.getTracks());
    return stream;
  };
}

const live = () => tracks.filter(({ readyState }) => readyState === "live");

/** Cameras and microphones. */
export const devicesOn = () => live().length;
export const cameraInUse = () => live().find(({ kind }) => kind === "video")?.label;
/** What the cameras were told since the last call. */
export const settingsMade = () => settings.splice(0);

export function unplugCamera(): void {
  for (const track of live().filter(({ kind }) => kind === "video")) {
    track.stop();
    track.dispatchEvent(new Event("ended"));
  }
}

/** Makes the camera fail with this browser error; the empty text ends that. */
export function failToOpen(name: string): void {
  failure = name;
}

/** As after a call that the friend hasn't answered. */
export async function leaveVideoMessage(number: string): Promise<void> {
  const otherUser = await dbService.getFriendByNumber(number);
  if (otherUser) emitModalData(EAllModals.VideoMessageCameraModal, true, { otherUser });
}
