const tracks: MediaStreamTrack[] = [];

/** Notes every microphone and camera that the app opens from now on. */
export function watchTracks(): void {
  const { mediaDevices } = navigator;
  const open = mediaDevices.getUserMedia.bind(mediaDevices);
  mediaDevices.getUserMedia = async (wishes) => {
    const stream = await open(wishes);
    tracks.push(...stream.getTracks());
    return stream;
  };
}

/** How many of the noted microphones and cameras the phone still holds open. */
export const liveTracks = () => tracks.filter(({ readyState }) => readyState === "live").length;
