import { currentUserNumber } from "@/core/account";
import { globalState } from "@/core/globalState";
import { navigationEmit } from "@/core/navigation";
import { createChatID } from "@/wire/chatId";

export { storedFiles } from "./pictures.probe";

const microphones: MediaStreamTrack[] = [];

export function watchMicrophone(): void {
  const { mediaDevices } = navigator;
  const open = mediaDevices.getUserMedia.bind(mediaDevices);
  mediaDevices.getUserMedia = async (constraints) => {
    const stream = await open(constraints);
    microphones.push(...stream.getTracks());
    return stream;
  };
}

export const isMicrophoneOn = () => microphones.some(({ readyState }) => readyState === "live");

export function openFilterChoice(partner: string): void {
  const params = { chatId: createChatID(currentUserNumber(), partner) };
  navigationEmit({ type: "push", routeName: "VoiceFilter", params });
}

/** Shorter than any that the picker has. */
export function offerTimer(seconds: number): void {
  globalState.bubbleTimerOptions.splice(1, 0, { text: `${seconds} seconds`, value: seconds });
}
