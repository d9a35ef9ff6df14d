import { createCiphers } from "../shared/ciphers";
import type { Ciphers } from "../types";

export interface Lot {
  key: string;
  sealed: readonly string[];
}

type Texts = Awaited<ReturnType<Ciphers["decryptTexts"]>>;

/** Web Crypto works beside the page, but comes back to it for every text. */
const WORTH_A_WORKER = 20;
/** A phone short of memory ends a worker without a word, and a chat would wait for ever. */
const SILENCE_MS = 3000;

/** Undefined when the worker keeps silent. */
function openIn(worker: Worker, lot: Lot): Promise<Texts | undefined> {
  const { port1: answer, port2: reply } = new MessageChannel();
  return new Promise((resolve) => {
    function end(texts?: Texts): void {
      clearTimeout(timer);
      answer.close();
      resolve(texts);
    }
    const timer = setTimeout(end, SILENCE_MS);
    answer.onmessage = ({ data }: MessageEvent<Texts>) => end(data);
    worker.postMessage(lot, [reply]);
  });
}

export function createBrowserCiphers(): Ciphers {
  const onPage = createCiphers();
  let worker: Worker | undefined;
  let isReady = false;

  function start(): Worker {
    const started = new Worker(new URL("./ciphers.worker.ts", import.meta.url), { type: "module" });
    started.onmessage = () => {
      isReady = true;
    };
    return started;
  }

  function drop(silent: Worker): void {
    silent.terminate();
    if (worker !== silent) return;
    worker = undefined;
    isReady = false;
  }

  /** Undefined when the page has to decrypt the texts itself. */
  async function openAside(lot: Lot): Promise<Texts | undefined> {
    worker ??= start();
    // The worker's script may take long over a bad line, and no message waits for that.
    if (!isReady) return undefined;
    const asked = worker;
    const texts = await openIn(asked, lot);
    if (!texts) drop(asked);
    return texts;
  }

  return {
    ...onPage,
    async decryptTexts(key, sealed) {
      const isWorthIt = sealed.length >= WORTH_A_WORKER;
      // Some browsers refuse a worker by throwing.
      const texts = isWorthIt && (await openAside({ key, sealed }).catch(() => undefined));
      return texts || onPage.decryptTexts(key, sealed);
    },
  };
}
