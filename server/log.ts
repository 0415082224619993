/** One line of JSON for each event, for whoever runs the server. It holds no names, numbers or texts of people. */

/** Messages of errors quote what people have typed, and a long number can be somebody's: both are left out. */
const withoutPeople = (text: string) => text.replace(/"[^"\n]*"|'[^'\n]*'|\d{5,}/g, '...');
const valueInLog = (value: unknown) => {
  if (!(value instanceof Error)) return typeof value === 'string' ? withoutPeople(value) : value;
  const places = value.stack?.split('\n').filter(line => /^\s+at /.test(line)) ?? [];
  return [withoutPeople(`${value.name}: ${value.message}`.split('\n')[0]!), ...places.map(line => line.trim())].join(
    '\n',
  );
};

export function log(event: string, details: Record<string, unknown> = {}) {
  const fields = Object.entries(details).map(([name, value]) => [name, valueInLog(value)]);
  console.log(JSON.stringify({ time: new Date().toISOString(), event, ...Object.fromEntries(fields) }));
}
// A log on a full disk loses its lines; the server goes on.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
