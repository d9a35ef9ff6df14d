import { createEngineSlot, type EngineSlot } from "@/core/engines/slot";
import { shellPorts } from "../ports";

/**
 * What a screen needs only once it has been seen or touched, so that a start can draw it ahead of the engines. Whoever
 * asks earlier waits for them.
 */
export function lateCode<Exports>(
  name: string,
  fetchModule: () => Promise<Exports>,
): EngineSlot<Exports> {
  // A phone that froze the page while the engines load would find a deadline past, and a list without its words.
  const slot = createEngineSlot<Exports>(name, { hasDeadline: false });
  slot.install(async () => {
    const [exports] = await Promise.all([fetchModule(), shellPorts.loadEngines()]);
    return exports;
  });
  return slot;
}
