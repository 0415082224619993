/** The handlers of enquiries. They check what the office has typed. */
import { isDay } from '../../contract/dates.ts';
import { wordOf } from '../../contract/kinds.ts';
import { isName } from '../../contract/names.ts';
import { isPhone } from '../../contract/phones.ts';
import { enquiryService, levelKind, sourceKind } from '../../contract/services/enquiries.ts';
import { withChanges } from '../domain/changes.ts';
import { wireTime } from '../domain/clock.ts';
import { addEnquiry, addRemark, changeEnquiry, closeEnquiry, enquiriesOf, remarksOn } from '../domain/enquiries.ts';
import { splitPhones } from '../domain/people.ts';
import { invalid, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const closedMeanwhile = refuse('This enquiry has been closed meanwhile.');

/**
 * Undefined if one of the fields is not valid. The second phone number is called `alternate` in the table and in
 * `changed`, but `other` everywhere else.
 */
function readDetails(sent: { name: string; phones: string; address: string; reminder: string }) {
  const { phone, other: alternate } = splitPhones(sent);
  const name = sent.name.trim();
  const address = sent.address.trim();
  const reminder = sent.reminder.trim();
  const isValidName = isName(name) && name.length <= 50;
  const areValidPhones = isPhone(phone) && (!alternate || isPhone(alternate));
  const isValid = isValidName && areValidPhones && address.length <= 50 && isDay(reminder);
  return isValid ? { name, phone, alternate, address, reminder } : undefined;
}

serve(enquiryService, {
  addEnquiry(caller, { class: schoolClass, note, level, source, ...sent }) {
    const details = readDetails(sent);
    if (!details) return invalid;
    addEnquiry(caller, schoolClass, { ...details, level, source, note });
    return {};
  },
  enquiries: (caller, { classId }) => ({
    enquiries: enquiriesOf(caller, classId).map(enquiry => ({
      id: enquiry.id,
      name: enquiry.name,
      phone: enquiry.phone,
      address: enquiry.address,
      state: enquiry.open ? 'open' : 'closed',
      level: wordOf(levelKind, enquiry.level),
      // The reminder is for a day, but pages expect a time behind it.
      reminder: `${enquiry.reminder} 00:00:00`,
      source: wordOf(sourceKind, enquiry.source),
      other: enquiry.alternate,
    })),
  }),
  remarks: (_, { enquiry }) => ({
    remarks: remarksOn(enquiry).map(({ text, time }) => ({ text, time: wireTime(time) })),
  }),
  changeEnquiry(_, { enquiry, change, changed: changedFields, ...sent }) {
    if (change === 'close') {
      closeEnquiry(enquiry);
      return {};
    }
    if (!enquiry.open) return closedMeanwhile;
    const details = readDetails(sent);
    if (!details) return invalid;
    changeEnquiry(enquiry, withChanges(enquiry, details, changedFields));
    return {};
  },
  addRemark(caller, { enquiry, text }) {
    addRemark(caller, enquiry, text);
    return {};
  },
});
