/** The one function of the package that we use: it encrypts and signs, and sends nothing. */
declare module "web-push" {
  interface Options {
    vapidDetails: { subject: string; publicKey: string; privateKey: string };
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
}
