import { phone } from "../../../e2e/probes/transfer.probe";

export * from "../../../e2e/probes/transfer.probe";

/** Any name will do: these files become no message. */
const attempt = { message: "0".repeat(64), attempt: 1 };
const unwatched = { signal: new AbortController().signal, onProgress() {} };

async function upload(path: string): Promise<string> {
  const { apiService, device } = await phone;
  const { data } = await apiService.uploadMediaFile(
    await device.files.read(path),
    attempt,
    unwatched,
  );
  return new URL(data).pathname;
}

/** Resolves with when it began and where the file lies. */
export async function uploadPlainly(path: string) {
  return { pressedAt: Date.now(), address: await upload(path) };
}

export async function downloadPlainly(address: string): Promise<number> {
  const job = { url: location.origin + address, to: "/cache/plain" };
  await (await phone).device.transfers.downloadFile(job, unwatched);
  return Date.now();
}

/** Up and down again through the device's own operations. */
export async function roundTrip(path: string): Promise<void> {
  const { files, transfers } = (await phone).device;
  const secret = { key: "key", salt: "salt" };
  const content = await files.read(path);
  await transfers.encryptFile({ ...secret, content, to: "/cache/sealed" }, unwatched);
  await downloadPlainly(await upload("/cache/sealed"));
  const fetched = await files.read("/cache/plain");
  await transfers.decryptFile({ ...secret, content: fetched, to: "/cache/opened" }, unwatched);
}
