/**
 * What a room needs from the floors above it. The room calls `ports`; `src/app/wiring` provides them
 * at start-up, and the type check fails there while a member is missing. None is optional: what the
 * app is right without is an engine, and has a slot (`engines/slot.ts`).
 */
export function createPorts<Ports extends Required<Ports>>(): readonly [
  ports: Readonly<Ports>,
  provide: (members: Ports) => void,
] {
  const ports = {} as Ports;
  return [ports, (members) => void Object.assign(ports, members)];
}
