/*
 * Carries the offer, the answer and the candidates between a connection and whoever passes them to
 * the other side. Both ways of changing the descriptions go through one queue under one key,
 * because each takes several asynchronous steps. Candidates stay outside the queue and wait in
 * `early` until there is a remote description.
 */
import { createKeyedQueue } from "@/wire/keyedQueue";
import type { IceCandidate, SessionDescription } from "@/wire/socket/calls";
import type { Negotiation } from "../../types";

/** How a connection agrees with the other side on what it carries, and on the way. */
export function negotiate(
  connection: RTCPeerConnection,
  onCandidate: (candidate: IceCandidate) => void,
): Negotiation {
  const inTurn = createKeyedQueue();
  const early: IceCandidate[] = [];

  connection.onicecandidate = ({ candidate: found }) => {
    // The browser ends its search with a null candidate, which has nothing to pass on.
    if (!found) return;
    const { candidate, sdpMid, sdpMLineIndex, usernameFragment } = found;
    onCandidate({ candidate, sdpMid, sdpMLineIndex, usernameFragment });
  };

  const addCandidate = (candidate: IceCandidate) =>
    // A candidate that no longer fits belongs to an earlier attempt.
    connection.addIceCandidate(candidate).catch(() => {});

  async function own(description: RTCSessionDescriptionInit): Promise<SessionDescription> {
    await connection.setLocalDescription(description);
    const { type, sdp = "" } = description;
    return { type: type === "offer" ? "offer" : "answer", sdp };
  }

  return {
    createOffer: ({ isRestart } = { isRestart: false }) =>
      inTurn("description", async () =>
        own(await connection.createOffer({ iceRestart: isRestart })),
      ),

    receive: (description) =>
      inTurn("description", async () => {
        // An offer that was repeated is answered twice.
        const isLate = description.type === "answer" && connection.signalingState === "stable";
        // In "stable" no offer of ours is open, and setting an answer then would reject.
        if (isLate) return undefined;
        await connection.setRemoteDescription(description);
        // Adding them before the remote description would fail. `splice(0)` also empties the list,
        // so a later description doesn't add them twice.
        for (const candidate of early.splice(0)) void addCandidate(candidate);
        return description.type === "offer" ? own(await connection.createAnswer()) : undefined;
      }),

    addCandidate(candidate) {
      if (connection.remoteDescription) void addCandidate(candidate);
      else early.push(candidate);
    },
  };
}
