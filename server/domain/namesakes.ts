/** Tells people with the same name apart in lists from which teachers and the office choose somebody. */
import { store } from '../store/store.ts';
import type { Named } from './classes.ts';
import { fullNameSql } from './names.ts';

/**
 * For everybody whose name is listed twice, the number that tells them apart: the admission id, or else the last digits
 * of the phone number. People with the same name in different places can be told apart already, if the list shows what
 * `placeOf` returns.
 */
export function numbersOfNamesakes<Person extends Named>(people: readonly Person[], placeOf = (_: Person) => '') {
  const idsByLabel = new Map<string, Set<number>>();
  // Somebody who was registered by number alone has no name until the first sign-in.
  for (const person of people.filter(({ name }) => name)) {
    const label = `${placeOf(person)}: ${person.name.toLowerCase()}`;
    idsByLabel.set(label, (idsByLabel.get(label) ?? new Set()).add(person.id));
  }
  const namesakes = [...idsByLabel.values()].flatMap(ids => (ids.size > 1 ? [...ids] : []));
  if (!namesakes.length) return new Map<number, string>();
  const rows = store.all<{ id: number; admission: string | null; phone: string }>(
    `select a.id, d.admission_id admission, p.phone
     from account a join person p on p.id = a.person left join details d on d.account = a.id
     where a.id in (select cast(value as integer) from json_each(?))`,
    JSON.stringify(namesakes),
  );
  return new Map(rows.map(({ id, admission, phone }) => [id, admission || `..${phone.slice(-4)}`]));
}
/**
 * These numbers for all students in the classes or batches of the `accounts`, of which only some may be listed. A class
 * without sections has students in several branches, whose names nobody confuses.
 */
export const numbersOfClassmates = (accounts: readonly number[]) =>
  numbersOfNamesakes(
    store.all<Named & { place: string }>(
      `select distinct a.id, ${fullNameSql} name,
         a.branch || '-' || mate.class || '-' || coalesce(mate.section, 0) place
       from enrolment e join enrolment mate on mate.class = e.class and mate.section is e.section and mate.ended = 0
         join account a on a.id = mate.account join person p on p.id = a.person
       where e.account in (select cast(value as integer) from json_each(?)) and e.ended = 0 and a.active = 1`,
      JSON.stringify(accounts),
    ),
    ({ place }) => place,
  );
/**
 * Adds these numbers to the names: "Aarav Sharma (20260187)" and "Aarav Sharma (20260188)". Otherwise one of them could
 * get the absences, the marks or the receipt of the other.
 */
export function tellApart<Person extends Named>(people: readonly Person[], placeOf?: (person: Person) => string) {
  const numbers = numbersOfNamesakes(people, placeOf);
  return people.map(person => {
    const number = numbers.get(person.id);
    return number ? { ...person, name: `${person.name} (${number})` } : person;
  });
}
