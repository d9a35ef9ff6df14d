import { createPorts } from "@/core/ports";
import type { ChatDetails } from "@/wire/records/conversation";

/** One of the values that the server publishes for every copy of the app. */
export interface ServerSetting {
  itemKey: string;
  itemValue: string;
}

export interface ServicePorts {
  /** Takes the message banner off the screen and drops those that wait behind it. */
  hideBanner?(): void;
  showSplash?(): void;
  hideSplash?(): void;
  /** Compares the sticker dates among the settings with the stored ones and fetches what is new. */
  proceedStickersValidation?(settings: readonly ServerSetting[]): Promise<void>;
  getGrouplink?(group: ChatDetails): Promise<{ data: string }>;
}

export const [servicePorts, provideServicePorts] = createPorts<ServicePorts>();
