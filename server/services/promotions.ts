/**
 * The handlers for promotions, the banners of an institute, and for the page that each banner opens. On this page are
 * details, each a heading with a text, contacts, pictures and the messages that were sent about the promotion.
 */
import { isMail } from '../../contract/addresses.ts';
import { readStoredList } from '../../contract/attachments.ts';
import { promotionService } from '../../contract/services/promotions.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { wireTime } from '../domain/clock.ts';
import {
  addContact,
  addDetail,
  addPromotion,
  announce,
  type ContactFields,
  changeContact,
  changeDetail,
  changePromotion,
  contactsOn,
  detailsOn,
  isOwnPicture,
  messagesOf,
  type PromotionFields,
  publishPromotion,
  removeContact,
  removeDetail,
  removePromotion,
  setPictures,
  toPromotionRow,
} from '../domain/promotions.ts';
import { invalid, outdated, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const isValidContact = ({ phone, mail }: ContactFields) => /^\+?\d{0,15}$/.test(phone) && (!mail || isMail(mail));

serve(promotionService, {
  addPromotion: (caller, fields) => ({ id: addPromotion(caller, fields) }),
  changePromotion(caller, { promotion, changed, seen, ...entered }) {
    const fields = withSeenChanges<PromotionFields>(toPromotionRow(caller, promotion), entered, changed, seen);
    if (!fields) return outdated;
    changePromotion(caller, promotion, fields);
    return {};
  },
  publishPromotion(caller, { promotion, published }) {
    publishPromotion(caller, promotion, published);
    return {};
  },
  deletePromotion(caller, { promotion }) {
    removePromotion(caller, promotion);
    return {};
  },

  page: (_, { promotion }) => ({
    details: detailsOn(promotion),
    contacts: contactsOn(promotion),
    messages: messagesOf(promotion).map(({ text, time }) => ({ text, time: wireTime(time) })),
    pictures: readStoredList(promotion.pictures).map(({ id: file, name, size }) => ({ file, name, size })),
  }),

  addDetail: (_, { promotion, ...detail }) => ({ id: addDetail(promotion, detail) }),
  changeDetail(_, { detail, changed, seen, ...entered }) {
    const merged = withSeenChanges(detail, entered, changed, seen);
    if (!merged) return outdated;
    changeDetail(detail, merged);
    return {};
  },
  deleteDetail(_, { detail }) {
    removeDetail(detail);
    return {};
  },

  addContact(_, { promotion, ...contact }) {
    if (!isValidContact(contact)) return invalid;
    return { id: addContact(promotion, contact) };
  },
  changeContact(_, { contact, changed, seen, ...entered }) {
    if (!isValidContact(entered)) return invalid;
    const merged = withSeenChanges(contact, entered, changed, seen);
    if (!merged) return outdated;
    changeContact(contact, merged);
    return {};
  },
  deleteContact(_, { contact }) {
    removeContact(contact);
    return {};
  },

  announce(caller, { promotion, text }) {
    announce(caller, promotion, text);
    return {};
  },

  addPictures(caller, { promotion, files }) {
    const added = readStoredList(files);
    if (!added.length) return invalid;
    if (!added.every(({ id }) => isOwnPicture(caller, id))) return refuse('Only pictures can be added here');
    const stored = readStoredList(promotion.pictures);
    const newPictures = added.filter(({ id }) => !stored.some(picture => picture.id === id));
    setPictures(promotion, [...stored, ...newPictures]);
    return {};
  },
  deletePicture(_, { promotion, file }) {
    setPictures(
      promotion,
      readStoredList(promotion.pictures).filter(({ id }) => id !== file),
    );
    return {};
  },
});
