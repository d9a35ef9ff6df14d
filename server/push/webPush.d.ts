/** The two functions of the package that we use: they encrypt and sign, and send nothing. */
declare module "web-push" {
  interface Options {
    headers: Record<string, string>;
    /** Seconds. */
    TTL: number;
    urgency: "high" | "normal";
    topic: string;
  }

  export function generateRequestDetails(
    subscription: { endpoint: string; keys: { p256dh: string; auth: string } },
    payload: string,
    options: Options,
  ): {
    endpoint: string;
    method: string;
    headers: Record<string, string>;
    body: Buffer<ArrayBuffer>;
  };

  /** Good for twelve hours. */
  export function getVapidHeaders(
    audience: string,
    subject: string,
    publicKey: string,
    privateKey: string,
    contentEncoding: "aes128gcm",
  ): { Authorization: string };
}
