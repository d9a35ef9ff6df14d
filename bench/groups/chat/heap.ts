import type { CDPSession } from "playwright-core";
import type { Phone } from "../../../e2e/harness/phone";

interface HeapUsage {
  usedSize: number;
  /** Array buffers, which lie outside the heap proper. */
  backingStorageSize: number;
}

const bytesOf = ({ usedSize, backingStorageSize }: HeapUsage) => usedSize + backingStorageSize;

/** Playwright gives no session on a worker, so the page's session passes the commands on. */
async function usageOfWorker(devtools: CDPSession, targetId: string): Promise<HeapUsage> {
  const { sessionId } = await devtools.send("Target.attachToTarget", { targetId, flatten: false });
  let id = 0;
  const ask = (method: string) =>
    new Promise<HeapUsage>((resolve, reject) => {
      const asked = ++id;
      devtools.on("Target.receivedMessageFromTarget", (event) => {
        const reply = JSON.parse(event.message);
        if (event.sessionId !== sessionId || reply.id !== asked) return;
        if (reply.error) reject(new Error(`${method}: ${reply.error.message}`));
        else resolve(reply.result);
      });
      devtools.on("Target.detachedFromTarget", (event) => {
        if (event.sessionId === sessionId) reject(new Error(`${method}: the worker has ended`));
      });
      const message = JSON.stringify({ id: asked, method });
      devtools.send("Target.sendMessageToTarget", { sessionId, message }).catch(reject);
    });
  await ask("HeapProfiler.collectGarbage");
  const usage = await ask("Runtime.getHeapUsage");
  await devtools.send("Target.detachFromTarget", { sessionId });
  return usage;
}

/** A worker for one job may end at any moment, and then holds nothing. */
async function bytesOfWorker(devtools: CDPSession, targetId: string): Promise<number> {
  try {
    return bytesOf(await usageOfWorker(devtools, targetId));
  } catch (error) {
    const { targetInfos } = await devtools.send("Target.getTargets");
    if (targetInfos.some((target) => target.targetId === targetId)) throw error;
    return 0;
  }
}

/** The memory that the page and its workers hold after a collection. */
export async function heapMegabytes({ page }: Phone): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("HeapProfiler.collectGarbage");
  let bytes = bytesOf(await devtools.send("Runtime.getHeapUsage"));
  const { targetInfos } = await devtools.send("Target.getTargets");
  const workers = targetInfos.filter(({ type }) => type === "worker");
  if (workers.length === 0) throw new Error("The database's worker wasn't found");
  for (const { targetId } of workers) bytes += await bytesOfWorker(devtools, targetId);
  return bytes / 2 ** 20;
}
