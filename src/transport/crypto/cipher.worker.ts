/** Ciphers long texts beside the page. Nothing starts it yet. */
import { createKeyedQueue } from "@/wire/keyedQueue";
import { answerCipherRequest, type CipherChannel } from "./cipherWorkerJobs";

// The name that the worker is started under is its reply channel, and says which way it ciphers.
const channel: CipherChannel = self.name === "decryptionThread" ? self.name : "encryptionThread";
const inTurn = createKeyedQueue();

self.onmessage = ({ data: request }: MessageEvent<string>) =>
  inTurn(channel, async () => {
    const reply = await answerCipherRequest(channel, request);
    if (reply !== null) self.postMessage(reply);
  });
