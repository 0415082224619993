/** Promotions and the pages behind them. */
import { isMail } from '../../contract/addresses.ts';
import { readList } from '../../contract/attachments.ts';
import { promotionService } from '../../contract/services/promotions.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { wireTime } from '../domain/clock.ts';
import {
  addPromotion,
  type Banner,
  type Contact,
  changePromotion,
  contacts,
  details,
  isOwnPicture,
  messagesOf,
  publishPromotion,
  removePromotion,
  setPictures,
  tellOf,
  toRow,
} from '../domain/promotions.ts';
import { invalid, outdated, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const isContact = ({ phone, mail }: Contact) => /^\+?\d{0,15}$/.test(phone) && (!mail || isMail(mail));
const named = <Part extends { id: number }>(part: Part) => ({ ...part, id: String(part.id) });

serve(promotionService, {
  addPromotion: (caller, banner) => ({ id: addPromotion(caller, banner) }),
  changePromotion(caller, { id: before, changed, seen, ...entered }) {
    const banner = withSeenChanges<Banner>(toRow(caller, before), entered, changed, seen);
    if (!banner) return outdated;
    changePromotion(caller, before, banner);
    return {};
  },
  publishPromotion(caller, { id: promotion, published }) {
    publishPromotion(caller, promotion, published);
    return {};
  },
  deletePromotion(caller, { id: promotion }) {
    removePromotion(caller, promotion);
    return {};
  },

  page: (_, { id: promotion }) => ({
    details: details.on(promotion).map(named),
    contacts: contacts.on(promotion).map(named),
    notes: messagesOf(promotion).map(({ text, time }) => ({ text, time: wireTime(time) })),
    pictures: readList(promotion.pictures).map(({ id: file, name, size }) => ({ file, name, size })),
  }),

  addDetail: (_, { promotion, ...detail }) => ({ id: details.add(promotion, detail) }),
  changeDetail(_, { id: before, changed, seen, ...entered }) {
    const detail = withSeenChanges(before, entered, changed, seen);
    if (!detail) return outdated;
    details.change(before, detail);
    return {};
  },
  deleteDetail(_, { id: detail }) {
    details.remove(detail);
    return {};
  },

  addContact(_, { promotion, ...contact }) {
    if (!isContact(contact)) return invalid;
    return { id: contacts.add(promotion, contact) };
  },
  changeContact(_, { id: before, changed, seen, ...entered }) {
    if (!isContact(entered)) return invalid;
    const contact = withSeenChanges(before, entered, changed, seen);
    if (!contact) return outdated;
    contacts.change(before, contact);
    return {};
  },
  deleteContact(_, { id: contact }) {
    contacts.remove(contact);
    return {};
  },

  announce(caller, { promotion, text }) {
    tellOf(caller, promotion, text);
    return {};
  },

  addPictures(caller, { promotion, files }) {
    const added = readList(files);
    if (!added.length) return invalid;
    if (!added.every(({ id }) => isOwnPicture(caller, id))) return refuse('Only pictures can be added here');
    const before = readList(promotion.pictures);
    setPictures(promotion, [...before, ...added.filter(({ id }) => !before.some(one => one.id === id))]);
    return {};
  },
  deletePicture(_, { promotion, file }) {
    setPictures(
      promotion,
      readList(promotion.pictures).filter(({ id }) => id !== file),
    );
    return {};
  },
});
