/** What the demo's school is proud of: banners with their pages. */
import { toStoredList } from '../../contract/attachments.ts';
import { store } from '../store/store.ts';
import { addPicture } from './files.ts';
import { accountOf } from './people.ts';

const promotions = [
  {
    banner: ['Admissions are open', 'Classes 1 to 9, at all our branches', 7],
    summary: 'Come and see us on any weekday. Your child can spend a morning in class before you decide.',
    everywhere: 1,
    details: [
      ['What to bring', 'The birth certificate, the last report card and two photographs.'],
      ['School buses', 'Six routes, from Lake Road to the old town. The first bus leaves at 7:10 am.'],
    ],
    contacts: [['Admission desk', 'Asha Rao', '9000000001', 'admissions@greenfield.example.org']],
  },
  {
    banner: ['District champions!', 'Our under-14 girls won the football cup', 9],
    summary: 'Training is on Tuesdays and Thursdays at 4 pm. New players are welcome.',
    pictures: ['cup.jpg', 'garden.jpg'],
  },
  { banner: ['A greener school', '42 trees planted by 62 families', 1], summary: 'Class 6 waters them.' },
  { banner: ['The pool opens in May', 'Swimming for classes 5 to 10', 8], summary: '', published: 0 },
] satisfies {
  banner: [heading: string, subheading: string, colour: number];
  summary: string;
  everywhere?: number;
  published?: number;
  details?: string[][];
  contacts?: string[][];
  pictures?: string[];
}[];

export function fillPromotions(branch: number) {
  const author = accountOf('9000000001', 'Asha', branch, 'A');
  for (const {
    banner,
    summary,
    everywhere = 0,
    published = 1,
    details = [],
    contacts = [],
    pictures = [],
  } of promotions) {
    const id = store.insert(
      `insert into promotion(branch, heading, subheading, colour, summary, everywhere, published, pictures)
       values (?, ?, ?, ?, ?, ?, ?, ?)`,
      branch,
      ...banner,
      summary,
      everywhere,
      published,
      toStoredList(pictures.map(name => addPicture(author, 'PRMTN', name))),
    );
    for (const detail of details)
      store.run('insert into promotion_detail(promotion, heading, text) values (?, ?, ?)', id, ...detail);
    for (const contact of contacts) {
      store.run(
        'insert into promotion_contact(promotion, remark, name, phone, mail) values (?, ?, ?, ?, ?)',
        id,
        ...contact,
      );
    }
  }
}
