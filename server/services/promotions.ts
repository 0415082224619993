/** Promotions and the pages behind them. */
import { readList, toList } from '../../contract/attachments.ts';
import { isMail } from '../../contract/services/community.ts';
import { promotionService } from '../../contract/services/promotions.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { wireTime } from '../domain/clock.ts';
import {
  type Banner,
  type Contact,
  everywhere,
  isOwnPicture,
  tellAudience,
  tellOf,
  toRow,
} from '../domain/promotions.ts';
import { invalid, outdated, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';
import { store } from '../store/store.ts';

const isContact = ({ phone, mail }: Contact) => /^\+?\d{0,15}$/.test(phone) && (!mail || isMail(mail));

const partsOf = <Row>(table: string, promotion: number) =>
  store.all<Row & { id: number }>(`select * from ${table} where promotion = ? order by id`, promotion);

serve(promotionService, {
  addPromotion(caller, banner) {
    const id = store.insert(
      'insert into promotion(branch, everywhere, colour, heading, subheading, summary) values (?, ?, ?, ?, ?, ?)',
      ...[caller.branch, everywhere(caller, banner), Number(banner.colour)],
      ...[banner.heading, banner.subheading, banner.summary],
    );
    return { id };
  },
  changePromotion(caller, { id: before, changed, seen, ...entered }) {
    const banner = withSeenChanges<Banner>(toRow(caller, before), entered, changed, seen);
    if (!banner) return outdated;
    const reaches = everywhere(caller, banner);
    store.run(
      'update promotion set everywhere = ?, colour = ?, heading = ?, subheading = ?, summary = ? where id = ?',
      ...[reaches, Number(banner.colour), banner.heading, banner.subheading, banner.summary, before.id],
    );
    // Whoever it is no longer for has to hear of that too.
    if (before.published) tellAudience(caller, { ...before, everywhere: reaches || before.everywhere });
    return {};
  },
  publishPromotion(caller, { id: promotion, published }) {
    store.run('update promotion set published = ? where id = ?', Number(published === 'Y'), promotion.id);
    tellAudience(caller, promotion);
    return {};
  },
  deletePromotion(caller, { id: promotion }) {
    store.run('delete from promotion where id = ?', promotion.id);
    if (promotion.published) tellAudience(caller, promotion);
    return {};
  },

  page: (_, { id: { id, pictures } }) => ({
    details: partsOf<{ heading: string; text: string }>('promotion_detail', id).map(one => ({
      ...one,
      id: String(one.id),
    })),
    contacts: partsOf<Contact>('promotion_contact', id).map(one => ({ ...one, id: String(one.id) })),
    notes: partsOf<{ text: string; time: number }>('promotion_message', id).map(({ text, time }) => ({
      text,
      time: wireTime(time),
    })),
    pictures: readList(pictures).map(({ id: file, name, size }) => ({ file, name, size: String(size) })),
  }),

  addDetail(_, { promotion, heading, text }) {
    const add = 'insert into promotion_detail(promotion, heading, text) values (?, ?, ?)';
    return { id: store.insert(add, promotion.id, heading, text) };
  },
  changeDetail(_, { id: before, changed, seen, ...entered }) {
    const detail = withSeenChanges(before, entered, changed, seen);
    if (!detail) return outdated;
    store.run('update promotion_detail set heading = ?, text = ? where id = ?', detail.heading, detail.text, before.id);
    return {};
  },
  deleteDetail(_, { id: detail }) {
    store.run('delete from promotion_detail where id = ?', detail.id);
    return {};
  },

  addContact(_, { promotion, ...contact }) {
    if (!isContact(contact)) return invalid;
    const { remark, name, phone, mail } = contact;
    const add = 'insert into promotion_contact(promotion, remark, name, phone, mail) values (?, ?, ?, ?, ?)';
    return { id: store.insert(add, promotion.id, remark, name, phone, mail) };
  },
  changeContact(_, { id: before, changed, seen, ...entered }) {
    if (!isContact(entered)) return invalid;
    const contact = withSeenChanges(before, entered, changed, seen);
    if (!contact) return outdated;
    const { remark, name, phone, mail } = contact;
    store.run(
      'update promotion_contact set remark = ?, name = ?, phone = ?, mail = ? where id = ?',
      ...[remark, name, phone, mail, before.id],
    );
    return {};
  },
  deleteContact(_, { id: contact }) {
    store.run('delete from promotion_contact where id = ?', contact.id);
    return {};
  },

  announce(caller, { promotion, text }) {
    tellOf(caller, promotion, text.trim());
    return {};
  },

  addPictures(caller, { promotion, files }) {
    const added = readList(files);
    if (!added.length) return invalid;
    if (!added.every(({ id }) => isOwnPicture(caller, id))) return refuse('Only pictures can be added here');
    const before = readList(promotion.pictures);
    const all = [...before, ...added.filter(({ id }) => !before.some(one => one.id === id))];
    store.run('update promotion set pictures = ? where id = ?', toList(all), promotion.id);
    return {};
  },
  deletePicture(_, { promotion, file }) {
    const rest = toList(readList(promotion.pictures).filter(({ id }) => id !== file));
    store.run('update promotion set pictures = ? where id = ?', rest, promotion.id);
    return {};
  },
});
