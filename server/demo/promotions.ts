/** The promotions of the demo's school: banners, some with a page of details, contacts or pictures. */
import { toStoredList } from '../../contract/attachments.ts';
import { roles } from '../../contract/records.ts';
import { pictureModule } from '../domain/promotions.ts';
import { store } from '../store/store.ts';
import { addPicture } from './files.ts';
import { accountOf } from './people.ts';

interface DemoPromotion {
  heading: string;
  subheading: string;
  /** The number of the banner's colour, from 1 to 10. */
  colour: number;
  summary: string;
  /** True for a promotion that all branches of the institute show. */
  everywhere?: boolean;
  /** True for a promotion that only the staff who manage promotions see. */
  unpublished?: boolean;
  details?: { heading: string; text: string }[];
  contacts?: { remark: string; name: string; phone: string; mail: string }[];
  pictures?: string[];
}
const promotions: DemoPromotion[] = [
  {
    heading: 'Admissions are open',
    subheading: 'Classes 1 to 9, at all our branches',
    colour: 7,
    summary: 'Come and see us on any weekday. Your child can spend a morning in class before you decide.',
    everywhere: true,
    details: [
      { heading: 'What to bring', text: 'The birth certificate, the last report card and two photographs.' },
      {
        heading: 'School buses',
        text: 'Six routes, from Lake Road to the old town. The first bus leaves at 7:10 am.',
      },
    ],
    contacts: [
      {
        remark: 'Admission desk',
        name: 'Asha Rao',
        phone: '9000000001',
        mail: 'admissions@greenfield.example.org',
      },
    ],
  },
  {
    heading: 'District champions!',
    subheading: 'Our under-14 girls won the football cup',
    colour: 9,
    summary: 'Training is on Tuesdays and Thursdays at 4 pm. New players are welcome.',
    pictures: ['cup.jpg', 'garden.jpg'],
  },
  {
    heading: 'A greener school',
    subheading: '42 trees planted by 62 families',
    colour: 1,
    summary: 'Class 6 waters them.',
  },
  {
    heading: 'The pool opens in May',
    subheading: 'Swimming for classes 5 to 10',
    colour: 8,
    summary: '',
    unpublished: true,
  },
];

export function fillPromotions(branch: number) {
  const author = accountOf('Asha', branch, roles.administrator);
  for (const { details = [], contacts = [], pictures = [], everywhere, unpublished, ...banner } of promotions) {
    const storedPictures = pictures.map(name => addPicture(author, pictureModule, name));
    const promotion = store.add('promotion', {
      branch,
      ...banner,
      everywhere: Number(!!everywhere),
      published: Number(!unpublished),
      pictures: toStoredList(storedPictures),
    });
    for (const detail of details) store.add('promotion_detail', { promotion, ...detail });
    for (const contact of contacts) store.add('promotion_contact', { promotion, ...contact });
  }
}
