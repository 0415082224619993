/** Names and numbers of people: one field for each on screen, two on the wire. */

/** The first word is the first name, all others the last. */
export function splitName(name: string) {
  const [first = '', ...last] = name.trim().split(/\s+/);
  return { first, last: last.join(' ') };
}
export const studentCount = (count: number) => `${count} ${count === 1 ? 'student' : 'students'}`;
export const joinPhones = (phone: string, other: string) => (other ? `${phone},${other}` : phone);
/** The first two numbers of a list, which may hold empty ones. */
export function splitPhones(phones: string | null) {
  const [phone = '', other = ''] = (phones ?? '').split(',').filter(one => one && one !== 'null');
  return { phone, other };
}
