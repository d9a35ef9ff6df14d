/** What the composer loads when a voice note is first recorded, or its draft shown. */
export { obtainMicrophone } from "./recording";
export { refusalToRecord } from "./refusal";
export { VoiceChangerComponent } from "./VoiceChangerComponent";
