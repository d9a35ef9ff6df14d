// The app with hot reload, in front of the local server.
import { startServer } from "@server/server";
import { readSettings } from "@server/settings";
import { createServer } from "vite";

/** What the local server answers; everything else is the app's source. */
const SERVER_PATHS = "^/(?!@|src/|node_modules/|icons/|manifest|$|\\?)(?!.*\\.html)";

const settings = readSettings(process.env);
const server = await startServer({
  ...settings,
  port: 0,
  siteFolder: null,
  publicUrl: settings.publicUrl ?? `http://localhost:${settings.port}`,
});
const vite = await createServer({
  server: {
    host: settings.host,
    port: settings.port,
    strictPort: true,
    proxy: { [SERVER_PATHS]: { target: server.url, ws: true } },
  },
});
await vite.listen();
for (const phone of ["phone-a", "phone-b"]) {
  console.log(`http://${phone}.localhost:${settings.port}`);
}
