/** Adds an enquiry: somebody asks about a place in a class or course. */
import { mobile, personName, required, text } from '../../../../contract/rules.ts';
import { enquiryService, levels, sources } from '../../../../contract/services/enquiries.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { go } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import { scrollToTop } from '../../../kit/sight.ts';
import { type Class, chooseClass } from '../classes/choosing.ts';

const server = serviceOf(enquiryService);

/** The fields about the person who asks, for a new enquiry and for the details of an existing one. */
export const personFields = [
  { name: 'name', label: 'Name', kind: 'name', rule: personName(1, 50) },
  { name: 'phone', label: 'Number', kind: 'phone', rule: mobile(10, 10), placeholder: 'Mobile' },
  { name: 'other', label: 'Alternate Number', kind: 'phone', rule: mobile(0, 10), isShown: () => isSchool },
  { name: 'address', label: 'Address', rule: text(0, 50) },
] as const;
/**
 * The phone numbers of an enquiry, as calls send them. A school always sends the comma, also without an alternate number:
 * "9000000001,". Coaching institutes keep a single number.
 */
export const phonesText = (phone: string, other: string) => (isSchool ? `${phone},${other}` : phone);
export const reminderField = { name: 'reminder', label: 'Remind on', kind: 'date', rule: required } as const;

const form = createForm([
  ...personFields,
  {
    name: 'level',
    label: 'Interest Level',
    kind: 'choice',
    initialValue: 'medium',
    keptAfterSave: true,
    options: optionsFromLabels(levels),
    oldDraftValues: { L: 'low', M: 'medium', H: 'high' },
  },
  {
    name: 'source',
    label: 'Source',
    kind: 'choice',
    initialValue: 'reference',
    keptAfterSave: true,
    // This button is spelled so on purpose: offices know it by this label.
    options: optionsFromLabels({ ...sources, pamphlets: 'Phamphlets' }),
    oldDraftValues: { 1: 'reference', 2: 'hoarding', 3: 'pamphlets', 4: 'printedAd', 5: 'onlineAd' },
  },
  reminderField,
  { name: 'note', label: 'Remark', rule: text(0, 100) },
]);
form.openDraft('enquiry');
const addingScreen = ({ id }: Class) =>
  formScreen({
    title: 'Enquiry Details',
    form,
    keepsDraft: true,
    async save({ phone, other, ...entry }) {
      // The form doesn't ask for a mail address.
      const call = server.addEnquiry({ ...entry, class: id, phones: phonesText(phone, other), mail: '' }, form);
      const added = await ask(call, { successText: 'Enquiry Created Successfully' });
      // The form stays open for the next enquiry, which begins with the name.
      if (added) {
        scrollToTop();
        // On a slow line, the person may be writing in another module by now.
        if (WEB && document.hasFocus()) void form.focus();
      }
      return added;
    },
  });
export const addEnquiry = () =>
  chooseClass(
    { title: 'Add Enquiry', purpose: `Choose the ${isSchool ? 'class' : 'course'} that is asked about` },
    chosen => go(addingScreen(chosen)),
  );
