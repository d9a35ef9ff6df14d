import { type RunningServer, startServer } from "./server";
import { readSettings, type Settings, StartError } from "./settings";

/** Ends what is under way in good order. Whoever can't wait for that asks a second time. */
function stopOnSignals(server: RunningServer): void {
  let isStopping = false;
  async function stop(): Promise<void> {
    if (isStopping) process.exit(1);
    isStopping = true;
    await server.stop();
    process.exit();
  }
  for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, stop);
}

function announce({ port }: RunningServer, { publicUrl, tls, dataFolder }: Settings): void {
  const scheme = tls ? "https" : "http";
  const where = publicUrl
    ? `Yarvo is running as ${publicUrl}, on port ${port}.`
    : `Yarvo is running. Open these in two windows, side by side:

  ${scheme}://phone-a.localhost:${port}
  ${scheme}://phone-b.localhost:${port}`;
  console.log(`
${where}

Its data is in ${dataFolder}. Ctrl+C stops it.`);
}

try {
  const settings = readSettings(process.env);
  const server = await startServer(settings);
  stopOnSignals(server);
  announce(server, settings);
} catch (error) {
  if (!(error instanceof StartError)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}
