/** Names, phone numbers and counts of people, turned into what calls send or what screens and forms show. */

/** The first word is the first name, all further words are the last name. */
export function splitName(name: string) {
  const [first = '', ...last] = name.trim().split(/\s+/);
  return { first, last: last.join(' ') };
}
export const studentCount = (count: number) => `${count} ${count === 1 ? 'student' : 'students'}`;
/** "9000000001,9000000002", or only the first number when there is no other. */
export const joinPhones = (phone: string, other: string) => (other ? `${phone},${other}` : phone);
