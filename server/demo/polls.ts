/** What the demo's school asks its fifth class. */
import { store } from '../store/store.ts';

export function fillPolls(main: number) {
  const poll = store.insert(
    `insert into poll(branch, class, text) select y.branch, c.id, 'Three questions about your school day.'
     from running_session y join class c on c.academic_session = y.id where y.branch = ? and c.name = '5'`,
    main,
  );
  const ask = (text: string, ...options: string[]) =>
    store.run(
      'insert into poll_question(poll, text, a, b, c, d, e) values (?, ?, ?, ?, ?, ?, ?)',
      ...[poll, text, ...Array.from({ length: 5 }, (_, at) => options[at] ?? null)],
    );
  ask('How do you come to school?', 'On foot', 'By bicycle', 'By bus', 'By car');
  ask('Is the lunch break long enough?', 'Yes', 'No');
  ask(
    'How do you like the new library?',
    'Very much',
    'Much',
    'It is all right',
    'Not so much',
    'I have not been there',
  );
}
