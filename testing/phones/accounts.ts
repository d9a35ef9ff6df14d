import type { MemoryDevice } from "@/device/memory";
import { createMemoryDevice } from "@/device/memory";
import { loadPhone } from "./phone";
import { type Account, type Client, loadLowerFloors, register } from "./registration";

export { type Account, makeCurrent, ok, register, signInRequest } from "./registration";

interface Server {
  url: string;
}

export interface PhoneOptions<Extra> {
  /** Imports what else the test needs of this phone; the result's members join the phone's. */
  load?: () => Promise<Extra>;
  /** To start again on what an earlier run stored: `phone.device.restart()`. */
  device?: MemoryDevice;
}

/** The real client, record and database on a device of their own. */
export type Phone = Omit<Client, "device"> & { device: MemoryDevice };

/** A phone that talks to `server` and on which nobody has signed in yet. */
export async function openPhone<Extra = unknown>(
  server: Server,
  { load, device = createMemoryDevice({ origin: server.url }) }: PhoneOptions<Extra> = {},
): Promise<Phone & Extra> {
  return loadPhone(device, async () =>
    Object.assign({ ...(await loadLowerFloors()), device }, await load?.()),
  );
}

/** A phone with a newly registered account signed in. */
export async function registerPhone<Extra = unknown>(
  server: Server,
  options: PhoneOptions<Extra> & { userName?: string; pin?: string } = {},
): Promise<Phone & Extra & Account> {
  const phone = await openPhone(server, options);
  return { ...phone, ...(await register(phone, options)) };
}
