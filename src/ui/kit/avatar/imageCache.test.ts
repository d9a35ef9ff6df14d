/*
 * Runs `cachePicture` against a local HTTP server and looks in the device's files for what was
 * kept. Each server hands out a random address, so no copy or shared run from one test reaches
 * another.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import { expect, onTestFinished, test } from "vitest";
import { getLocalFilePath } from "@/core/media/mediaPaths";
import { device } from "@/device";
import { cachePicture } from "./imageCache";

/**
 * Just the start and end marks that `inspect` compares, with a little between them. Dropping the
 * last byte spoils the end mark.
 */
const JPEG = Buffer.from("ffd8ffc0001108004b004b03ffd9", "hex");
const PNG = Buffer.from("89504e470011ae426082", "hex");

async function serve(body: Buffer | string, type: string, status = 200) {
  const served = { url: "", requests: 0 };
  const server = createServer((_, response) => {
    served.requests++;
    response.writeHead(status, { "content-type": type, connection: "close" }).end(body);
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close());
  const address = server.address();
  const port = typeof address === "object" && address?.port;
  served.url = `http://127.0.0.1:${port}/${crypto.randomUUID()}.png`;
  return served;
}

// The JPEG passes by its marks in spite of its content type. The GIF has no marks to compare and
// passes by its image type, which the sign-in page lacks.
test.each([
  ["a whole JPEG", true, JPEG, "application/octet-stream", 200],
  ["a whole PNG", true, PNG, "image/png", 200],
  ["a GIF", true, "GIF89a", "image/gif", 200],
  ["a cut JPEG", false, JPEG.subarray(0, -1), "image/jpeg", 200],
  ["a cut PNG", false, PNG.subarray(0, -1), "image/png", 200],
  ["an empty answer", false, "", "image/png", 200],
  ["a network's sign-in page", false, "<html>", "text/html", 200],
  ["a picture that says 404", false, PNG, "image/png", 404],
])("%s is kept: %s", async (_, isKept, body, type, status) => {
  const { url } = await serve(body, type, status);
  const [outcome] = await Promise.allSettled([cachePicture(url)]);
  expect(outcome.status).toBe(isKept ? "fulfilled" : "rejected");
  expect(await device.files.exists(getLocalFilePath(url))).toBe(isKept);
});

test("a damaged copy is fetched again, once for all who ask", async () => {
  const served = await serve(PNG, "image/png");
  // Five of the ten bytes keep the start mark but lose the end, so the copy counts as broken.
  await device.files.write(getLocalFilePath(served.url), new Uint8Array(PNG.subarray(0, 5)));
  await Promise.all([cachePicture(served.url), cachePicture(served.url)]);
  // This third call finds the whole copy on the device, so the count stays at one request.
  const copy = await device.files.read(await cachePicture(served.url));
  expect([served.requests, copy.size]).toEqual([1, PNG.length]);
});

test("the whole address names the file", () => {
  expect(getLocalFilePath("abc")).toMatch(/\/Yarvo\/cached_images\/96354_abc\.jpeg$/);
  // Only the query differs, and the readable part of the name leaves it out, so the number ahead
  // has to tell the two apart.
  const [first, second] = ["1", "2"].map((v) => getLocalFilePath(`https://a.example/a.PNG?v=${v}`));
  expect(first).toMatch(/\/\d+_a\.PNG\.png$/);
  expect(first).not.toBe(second);
});
