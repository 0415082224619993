/** Promotions and the pages behind them. */
import { readList, toList } from '../../contract/attachments.ts';
import { isMail } from '../../contract/services/community.ts';
import { promotionService } from '../../contract/services/promotions.ts';
import { withChanges } from '../domain/changes.ts';
import { wireTime } from '../domain/clock.ts';
import { type Contact, isOwnPicture, readPromotion, tellAudience, tellOf, toRow } from '../domain/promotions.ts';
import { invalid, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

const isText = (text: string, most: number) => !!text.trim() && text.length <= most;
const isDetail = ({ heading, text }: { heading: string; text: string }) => isText(heading, 100) && text.length <= 1000;
const isContact = ({ remark, name, phone, mail }: Contact) =>
  isText(remark, 100) && isText(name, 100) && /^\+?\d{0,15}$/.test(phone) && (!mail || isMail(mail));

const partsOf = <Row>(table: string, promotion: number) =>
  store.all<Row & { id: number }>(`select * from ${table} where promotion = ? order by id`, promotion);

serve(promotionService, {
  addPromotion(caller, args) {
    const entered = readPromotion(caller, args);
    if (!entered) return invalid;
    const { everywhere, colour, heading, subheading, summary } = entered;
    const id = store.insert(
      'insert into promotion(branch, everywhere, colour, heading, subheading, summary) values (?, ?, ?, ?, ?, ?)',
      ...[caller.branch, everywhere, colour, heading, subheading, summary],
    );
    return { id };
  },
  changePromotion(caller, { id: before, changed, ...args }) {
    const entered = readPromotion(caller, withChanges(toRow(caller, before), args, changed));
    if (!entered) return invalid;
    const { everywhere, colour, heading, subheading, summary } = entered;
    store.run(
      'update promotion set everywhere = ?, colour = ?, heading = ?, subheading = ?, summary = ? where id = ?',
      ...[everywhere, colour, heading, subheading, summary, before.id],
    );
    // Whoever it is no longer for has to hear of that too.
    if (before.published) tellAudience(caller, { ...before, everywhere: everywhere || before.everywhere });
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

  addDetail(_, { promotion, ...detail }) {
    if (!isDetail(detail)) return invalid;
    const add = 'insert into promotion_detail(promotion, heading, text) values (?, ?, ?)';
    return { id: store.insert(add, promotion.id, detail.heading, detail.text) };
  },
  changeDetail(_, { id: before, changed, ...args }) {
    const detail = withChanges(before, args, changed);
    if (!isDetail(detail)) return invalid;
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
  changeContact(_, { id: before, changed, ...args }) {
    const contact = withChanges(before, args, changed);
    if (!isContact(contact)) return invalid;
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
    if (!added.length || !added.every(({ id }) => isOwnPicture(caller, id))) return invalid;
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
