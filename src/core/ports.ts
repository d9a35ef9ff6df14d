/**
 * What a room needs from the floors above it. The room calls `ports`; `src/app/wiring` provides them
 * at start-up, and the type check fails there while a required member is missing. A member is
 * optional only when the room is right without it.
 */
export function createPorts<Ports extends object>(): readonly [
  ports: Readonly<Ports>,
  provide: (members: Ports) => void,
] {
  const ports = {} as Ports;
  return [ports, (members) => void Object.assign(ports, members)];
}
