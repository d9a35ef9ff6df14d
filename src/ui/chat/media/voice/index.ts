/** What the composer loads when a voice note is first recorded, or its draft shown. */

export { refusalToRecord } from "../../session/voiceRefusal";
export { obtainMicrophone } from "./recording";
export { VoiceChangerComponent } from "./VoiceChangerComponent";
