/** Enquiries: what was typed is checked here. */
import { isDay } from '../../contract/dates.ts';
import { isName } from '../../contract/names.ts';
import { isPhone, phoneNumber } from '../../contract/phones.ts';
import { enquiryService, levels, sources } from '../../contract/services/enquiries.ts';
import { withChanges } from '../domain/changes.ts';
import { wireTime } from '../domain/clock.ts';
import { addEnquiry, addRemark, changeEnquiry, closeEnquiry, enquiriesOf, remarksOn } from '../domain/enquiries.ts';
import { invalid, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const closed = refuse('This enquiry has been closed meanwhile.');

/** Nothing when something can't be right. */
function read(sent: { name: string; phones: string; address: string; reminder: string }) {
  const [phone = '', alternate = ''] = sent.phones.split(',').map(phoneNumber);
  const name = sent.name.trim();
  const address = sent.address.trim();
  const reminder = sent.reminder.trim();
  const fits = isPhone(phone) && (!alternate || isPhone(alternate)) && address.length <= 50 && isDay(reminder);
  return fits && isName(name) && name.length <= 50 ? { name, phone, alternate, address, reminder } : undefined;
}

serve(enquiryService, {
  addEnquiry(caller, { class: wanted, note, level, source, ...sent }) {
    const asking = read(sent);
    if (!asking || !Object.hasOwn(levels, level) || !Object.hasOwn(sources, source)) return invalid;
    addEnquiry(caller, wanted, { ...asking, level, source, note });
    return {};
  },
  enquiries: (caller, { class: classId }) => ({
    enquiries: enquiriesOf(caller, classId).map(({ open, alternate, reminder, ...rest }) => ({
      ...rest,
      state: open ? 'open' : 'closed',
      reminder: `${reminder} 00:00:00`,
      other: alternate,
    })),
  }),
  remarks: (_, { id: enquiry }) => ({
    remarks: remarksOn(enquiry).map(({ text, time }) => ({ text, day: wireTime(time) })),
  }),
  changeEnquiry(_, { id: enquiry, change, changed, ...sent }) {
    if (change === '2') {
      closeEnquiry(enquiry);
      return {};
    }
    if (!enquiry.open) return closed;
    const asking = read(sent);
    if (!asking) return invalid;
    changeEnquiry(enquiry, withChanges(enquiry, asking, changed));
    return {};
  },
  addRemark(caller, { id: enquiry, text }) {
    addRemark(caller, enquiry, text);
    return {};
  },
});
