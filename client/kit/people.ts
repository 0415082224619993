/** Names, phone numbers and counts of people, converted between what calls send and what screens and forms show. */

/** The first word is the first name, all further words are the last name. */
export function splitName(name: string) {
  const [first = '', ...last] = name.trim().split(/\s+/);
  return { first, last: last.join(' ') };
}
export const studentCount = (count: number) => `${count} ${count === 1 ? 'student' : 'students'}`;
export const joinPhones = (phone: string, other: string) => (other ? `${phone},${other}` : phone);
/** The first two numbers of a list such as "9000000001,null", without its empty entries. */
export function splitPhones(phones: string | null) {
  const [phone = '', other = ''] = (phones ?? '').split(',').filter(number => number && number !== 'null');
  return { phone, other };
}
