/** People who asked the demo's institutes about a place. */
import { store } from '../store/store.ts';
import { dayFrom } from './people.ts';

export function addEnquiries(branch: number, people: string[]) {
  for (const [index, name] of people.entries())
    store.run(
      'insert into enquiry(branch, name, phone, level, source, reminder) values (?, ?, ?, ?, ?, ?)',
      branch,
      name,
      `55501001${String(index).padStart(2, '0')}`,
      'LMH'[index % 3],
      String((index % 5) + 1),
      dayFrom(index - 1),
    );
}
