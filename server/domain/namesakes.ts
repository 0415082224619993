/** Tells people with the same name apart in lists from which teachers and the office choose somebody. */
import { store } from '../store/store.ts';
import type { Named } from './classes.ts';

/**
 * Adds the admission id to the name of students whose name is listed twice: "Aarav Sharma (20260187)". Otherwise one of
 * them could get the absences, the marks or the receipt of the other. Whoever has no admission id, as the staff, gets the
 * last digits of the phone number: "Aarav Sharma (..4321)". People with the same name in different places can be told
 * apart already, if the list shows what `placeOf` returns.
 */
export function tellApart<Person extends Named>(people: readonly Person[], placeOf = (_: Person) => ''): Person[] {
  const labelOf = (person: Person) => `${placeOf(person)}: ${person.name.toLowerCase()}`;
  const idsByLabel = new Map<string, number[]>();
  // Somebody who was registered by number alone has no name until the first sign-in.
  for (const person of people.filter(({ name }) => name)) {
    const label = labelOf(person);
    idsByLabel.set(label, [...(idsByLabel.get(label) ?? []), person.id]);
  }
  // Somebody can be listed twice, as a coaching student in two batches.
  const namesakes = [...idsByLabel.values()].filter(ids => new Set(ids).size > 1).flat();
  if (!namesakes.length) return [...people];
  const rows = store.all<{ id: number; admission: string | null; phone: string }>(
    `select a.id, d.admission_id admission, p.phone
     from account a join person p on p.id = a.person left join details d on d.account = a.id
     where a.id in (select cast(value as integer) from json_each(?))`,
    JSON.stringify(namesakes),
  );
  const numbers = new Map(rows.map(({ id, admission, phone }) => [id, admission || `..${phone.slice(-4)}`]));
  return people.map(person => {
    const number = numbers.get(person.id);
    return number ? { ...person, name: `${person.name} (${number})` } : person;
  });
}
