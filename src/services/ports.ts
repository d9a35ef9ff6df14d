import { createPorts } from "@/core/ports";

/** One of the values that the server publishes for every copy of the app. */
export interface ServerSetting {
  itemKey: string;
  itemValue: string;
}

export interface ServicePorts {
  /** Takes the message banner off the screen and drops those that wait behind it. */
  hideBanner(): void;
  showSplash(): void;
  hideSplash(): void;
  /** Asks before something leads to another account, if leaving the signed-in one costs anything. */
  isSureToLeave(): Promise<boolean>;
  /** Whether a sheet, a modal or a wait is still drawn there, be it leaving. */
  hasLayersUnderLock(): boolean;
}

export const [servicePorts, provideServicePorts] = createPorts<ServicePorts>();
