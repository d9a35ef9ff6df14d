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
}

export const [servicePorts, provideServicePorts] = createPorts<ServicePorts>();
