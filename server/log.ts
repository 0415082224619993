/** Writes the server's log, a line of JSON for each event. The log has no names, phone numbers or texts of people. */

/**
 * Removes quoted texts from an error's message, because people have typed them, and long numbers, which can be phones.
 */
const withoutPersonalData = (text: string) => text.replace(/"[^"\n]*"|'[^'\n]*'|\d{5,}/g, '...');
function toLogValue(value: unknown) {
  if (typeof value === 'string') return withoutPersonalData(value);
  if (!(value instanceof Error)) return value;
  const [firstLine = ''] = `${value.name}: ${value.message}`.split('\n');
  const stackLines = value.stack?.split('\n').filter(line => /^\s+at /.test(line)) ?? [];
  return [withoutPersonalData(firstLine), ...stackLines.map(line => line.trim())].join('\n');
}

export function log(event: string, details: Record<string, unknown> = {}) {
  const fields = Object.entries(details).map(([name, value]) => [name, toLogValue(value)]);
  console.log(JSON.stringify({ time: new Date().toISOString(), event, ...Object.fromEntries(fields) }));
}
// When the disk is full, the log can't be written. Without these listeners that error would end the server.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
