/** One line for each event, for whoever runs the server. Callers pass nothing that people typed. */
export function log(event: string, details: Record<string, unknown> = {}) {
  const words = Object.entries(details).map(([name, value]) =>
    value instanceof Error ? `${name}=${value.stack}` : `${name}=${JSON.stringify(value)}`,
  );
  console.log(new Date().toISOString(), event, ...words);
}
// A log on a full disk loses its lines; the server goes on.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
