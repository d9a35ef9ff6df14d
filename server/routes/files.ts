import { statSync } from "node:fs";
import { z } from "zod";
import { UPLOAD_LIMIT_HEADER } from "@/wire/files";
import { asInertFile, OPAQUE_BYTES, pictureTypeOf, sendInParts } from "../http/downloads";
import * as field from "../http/fields";
import { optional } from "../http/fields";
import type { UserCaller } from "../http/router";
import { createUploads, type Uploader } from "../http/uploads";
import { refuse } from "../refusal";
import { requireSameStanding } from "../security/sessions";
import { isAdminOf } from "../socket/groups/rights";
import type { Attempt, StoredFile } from "../store/files";
import { fileAt, urlOfFile } from "../views/files";
import { showsDelivery } from "../views/referral";
import type { Workplace } from "./family";

const LARGEST_PICTURE = 10 * 1024 * 1024;
/** Nobody can delete these, so they would fill their sender's share for good. */
const DEBUG_LOGS_KEPT = 5;
const url = field.text(2000);
/** Earlier releases of the app don't name theirs. */
const attempt = z
  .object({ message: field.digest, attempt: z.coerce.number().int() })
  .or(field.nothing.transform(() => undefined));

export function fileRoutes(workplace: Workplace): void {
  const { app, main, shared, store, settings } = workplace;
  const { files } = store;
  const receive = createUploads(workplace);

  async function keepBytes(kind: StoredFile["kind"], caller: Uploader, attempt?: Attempt) {
    const upload = {
      kind,
      largest: settings.uploadLimitBytes,
      typeOf: () => OPAQUE_BYTES,
      attempt,
    };
    return urlOfFile(workplace, await receive(caller, upload));
  }

  /** Everybody sees a new picture at once, and an upload may take hours. */
  async function keepPicture(kind: StoredFile["kind"], caller: UserCaller) {
    function typeOf(start: Buffer): string {
      requireSameStanding(store, caller);
      return pictureTypeOf(start) ?? refuse("not_a_picture");
    }
    return urlOfFile(workplace, await receive(caller, { kind, largest: LARGEST_PICTURE, typeOf }));
  }

  /** A picture that groups show is for the admins of all of them to remove; any other is its uploader's. */
  function removableGroupPicture(account: string, address: string): StoredFile | null {
    const file = fileAt(store, address);
    if (file?.kind !== "groupPicture") return null;
    const shownIn = store.groups.idsByPicture(file.id);
    const isTheirs =
      shownIn.length > 0
        ? shownIn.every((id) => isAdminOf(store, id, account))
        : file.owner === account;
    return isTheirs ? file : null;
  }

  main.user("POST aws/uploadfilesv2", field.nothing, (_, caller) => keepBytes("media", caller));
  shared.user("POST aws/uploadfile", attempt, (input, caller) => keepBytes("media", caller, input));
  shared.user("POST aws/errorfiles", field.nothing, async (_, caller) => {
    const address = await keepBytes("debugLog", caller);
    await files.remove(files.ownedBy(caller.account, "debugLog").slice(DEBUG_LOGS_KEPT));
    return address;
  });

  // The server knows which picture is the old one; the address in the query isn't trusted.
  main.user("POST aws/uploadprofile", field.nothing, async (_, caller) => {
    const address = await keepPicture("profilePicture", caller);
    await files.remove(files.ownedBy(caller.account, "profilePicture").slice(1));
    return address;
  });

  main.user("POST aws/removep", field.nothing, (_, { account }) => {
    store.accounts.update(account, { thumbBase64: "" });
    return files.remove(files.ownedBy(account, "profilePicture"));
  });

  main.user("POST aws/groupprofile", z.object({ url: optional(url) }), async (input, caller) => {
    const address = await keepPicture("groupPicture", caller);
    const previous = removableGroupPicture(caller.account, input.url ?? "");
    // A picture that a group still shows is removed once the group takes another one.
    if (previous) await files.removeUnclaimed([previous.id]);
    return address;
  });

  main.user("POST aws/removegp", z.object({ value: url }), ({ value }, { account }) =>
    files.remove([removableGroupPicture(account, value) ?? refuse("not_allowed")]),
  );

  // An addressee gives up his device's claim, and an uploader can take back only what nobody awaits.
  main.user("POST aws/delete", z.object({ files: z.array(url).max(100) }), (input, caller) => {
    const named = input.files.flatMap((address) => fileAt(store, address) ?? []);
    const hidesFrom = (author: string) => !showsDelivery(store, caller.account, author);
    store.transaction(() => {
      for (const { id, kind, owner } of named) {
        const wasAddressed = store.fileClaims.releaseFile(caller, hidesFrom, id).length > 0;
        if (kind !== "media" || !(wasAddressed || owner === caller.account)) refuse("not_allowed");
      }
    });
    return files.removeUnclaimed(named.map(({ id }) => id));
  });

  app.get<{ Params: { id: string } }>("/files/:id", async (request, reply) => {
    const file = files.find(request.params.id);
    if (!file || file.kind === "debugLog") return reply.code(404).send();
    const path = files.pathOf(file);
    // After a restore, the database may list a file that was fetched, and removed, while the copy was made.
    const found = statSync(path, { throwIfNoEntry: false });
    if (!found) return reply.code(404).send();
    // The app keeps its own copies, and erases them. A copy in the browser's cache would stay.
    asInertFile(reply, file.contentType).header("Cache-Control", "no-store");
    return sendInParts(reply, request, { path, size: found.size, tag: file.id });
  });

  // The app probes this before it uploads.
  app.head("/api", (_request, reply) =>
    reply
      .header("Cache-Control", "no-store")
      .header(UPLOAD_LIMIT_HEADER, settings.uploadLimitBytes)
      .header("Access-Control-Expose-Headers", UPLOAD_LIMIT_HEADER)
      .send(),
  );
}
