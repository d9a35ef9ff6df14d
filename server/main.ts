import { type RunningServer, startServer } from "./server";
import { readSettings, type Settings, StartError } from "./settings";

function announce({ port }: RunningServer, settings: Settings): void {
  const scheme = settings.tls ? "https" : "http";
  console.log(`
Yarvo is running. Open these in two windows, side by side:

  ${scheme}://phone-a.localhost:${port}
  ${scheme}://phone-b.localhost:${port}

Its data is in ${settings.dataFolder}. Ctrl+C stops it.`);
}

try {
  const settings = readSettings(process.env);
  const server = await startServer(settings);
  for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, server.stop);
  announce(server, settings);
} catch (error) {
  if (!(error instanceof StartError)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}
