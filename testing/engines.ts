import type { EngineSlot } from "@/core/engines/slot";

/** Installs an engine that has only these members. A call of any other is a fault. */
export function standIn<Engine extends object>(
  slot: EngineSlot<Engine>,
  members: NoInfer<Partial<Engine>>,
): void {
  slot.install(async () => members as Engine);
}
