import { existsSync } from "node:fs";
import { Readable } from "node:stream";
import type { FastifyReply, FastifyRequest } from "fastify";
import { BACKUP_DB_OBJECT, type ObjectList } from "@/wire/objects";
import { sessionOf } from "../http/callers";
import { asInertFile, OPAQUE_BYTES, sendInParts } from "../http/downloads";
import { createSpace } from "../http/space";
import { Refusal, refuse } from "../refusal";
import { type DeviceRef, holdsAccount } from "../store/devices";
import type { Workplace } from "./family";

export const BUCKET = "backups";
const LARGEST_KEY = 1000;
/** A backup may hold hundreds of thousands, and lists that nobody reads wait in the memory. */
const LISTED_AT_ONCE = 100;

/** Not 200, as other refusals are: a download would take it for the object. */
const STATUS: Partial<Record<string, number>> = {
  too_many_uploads: 429,
  storage_full: 507,
};

interface Caller extends DeviceRef {
  key: string;
}

/** The phones' backups: objects that only their own account reaches, with the keys of a session. */
export function backupObjectRoutes(workplace: Workplace): void {
  const { app, store, addressOf, takeTurn, underWay } = workplace;
  const { backupObjects: objects, backups, devices, accounts } = store;
  const withSpace = createSpace(workplace, {
    ofAccount: "backupBytes",
    inAll: "backupBytesInAll",
    ...objects,
  });

  /** A phone that has lost the account may not touch what its successor backs up. */
  function holderIn(request: FastifyRequest) {
    const holder = sessionOf(store, request);
    const device = holder && devices.find(holder);
    if (!device || !holdsAccount(device) || device.secondStepPending) return null;
    return accounts.get(holder.account).state === "active" ? holder : null;
  }

  function serve(work: (caller: Caller, request: FastifyRequest, reply: FastifyReply) => unknown) {
    return async (request: FastifyRequest, reply: FastifyReply) => {
      reply.header("Cache-Control", "no-store");
      const holder = holderIn(request);
      if (!holder) return reply.code(401).send({ status: "error", data: "Unauthorised" });
      const {
        bucket,
        "*": path,
        prefix,
      } = Object.assign({}, request.params, request.query) as {
        bucket: string;
        "*"?: string;
        prefix?: string;
      };
      const key = String(path ?? prefix ?? "");
      if (bucket !== BUCKET || !key.startsWith(`${holder.account}/`) || key.length > LARGEST_KEY) {
        return reply.code(403).send({ status: "error", data: new Refusal("not_allowed").data });
      }
      try {
        return await work({ ...holder, key }, request, reply);
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        const status = STATUS[error.data.statusCode] ?? 400;
        return reply.code(status).send({ status: "error", data: error.data });
      }
    };
  }

  async function* bytesIn(request: FastifyRequest, announced: number) {
    let size = 0;
    try {
      for await (const chunk of request.raw) {
        size += chunk.length;
        yield chunk;
      }
    } catch {
      // The line broke.
    }
    if (size !== announced) refuse("invalid_request");
  }

  /** The stored snapshot is what a new phone is offered, so its record follows the object itself. */
  function noteSnapshot(caller: Caller): void {
    const deviceName = devices.find(caller)?.details.deviceName ?? "";
    backups.snapshotStored(caller.account, { deviceName, deviceUdid: caller.udid });
  }

  /** Uploads that are still arriving. What deletes an object means them too. */
  const arrivals = new Set<{ key: string; isDeleted: boolean }>();

  /** An `ObjectList`. Each page waits for its turn, or a long list would keep everybody waiting. */
  async function* textOfList({ account, key: prefix }: Caller, request: FastifyRequest) {
    yield '{"keys":[';
    let after = "";
    for (;;) {
      await takeTurn(request);
      if (request.raw.socket.destroyed || underWay.stopping.aborted) return;
      const page = objects.list(account, prefix, after, LISTED_AT_ONCE);
      const keys: ObjectList["keys"] = page.map(({ key, size }) => ({ key, size }));
      if (keys.length > 0) yield (after && ",") + JSON.stringify(keys).slice(1, -1);
      after = page.at(-1)?.key ?? "";
      if (!after) break;
    }
    yield "]}";
  }

  const isSnapshot = ({ account, key }: Caller) => key === `${account}/${BACKUP_DB_OBJECT}`;

  app.get(
    "/objects/:bucket",
    serve((caller, request, reply) =>
      reply
        .type("application/json")
        .send(Readable.from(textOfList(caller, request), { highWaterMark: 1 })),
    ),
  );

  app.get(
    "/objects/:bucket/*",
    serve(({ account, key }, request, reply) => {
      const object = objects.find(account, key);
      const path = object && objects.pathOf(object);
      // After a restore, the database may list an object whose file was replaced while the copy was made.
      if (!path || !existsSync(path)) return reply.code(404).send();
      asInertFile(reply, OPAQUE_BYTES);
      return sendInParts(reply, request, { path, size: object.size, tag: object.id });
    }),
  );

  app.delete(
    "/objects/:bucket/*",
    serve(async (caller) => {
      for (const arrival of arrivals) arrival.isDeleted ||= arrival.key === caller.key;
      const object = objects.find(caller.account, caller.key);
      // Ahead of the wait, in which the next snapshot may arrive.
      if (object && isSnapshot(caller)) backups.snapshotGone(caller.account);
      if (object) await objects.remove([object]);
      return { status: "ok" };
    }),
  );

  // The body stays a stream, which only this scope may take.
  app.register(async (scope) => {
    scope.removeAllContentTypeParsers();
    scope.addContentTypeParser("*", (_request, _payload, done) => done(null));
    scope.put(
      "/objects/:bucket/*",
      { config: { isPassedOn: true } },
      serve(async (caller, request) => {
        const size = Number(request.headers["content-length"]);
        if (!Number.isSafeInteger(size)) refuse("invalid_request");
        const { account, key } = caller;
        const gone = objects.countGone(account);
        const arrival = { key, isDeleted: false };
        arrivals.add(arrival);
        try {
          if (isSnapshot(caller)) await objects.removeGone(account);
          const replaced = objects.find(account, key)?.size;
          const address = addressOf(request.raw);
          await withSpace({ account, address, size, replaced }, async (fitting) => {
            await objects.put(account, key, fitting(bytesIn(request, size)), () => {
              // In the meantime the account may have moved to another phone, or the backup have been wiped.
              const isOutdated = arrival.isDeleted || objects.countGone(account) > gone;
              if (isOutdated || !holderIn(request)) refuse("not_possible");
              if (isSnapshot(caller)) noteSnapshot(caller);
            });
            return { size };
          });
        } finally {
          arrivals.delete(arrival);
        }
        return { status: "ok" };
      }),
    );
  });
}
