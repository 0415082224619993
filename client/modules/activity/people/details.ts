/** The details that the office keeps of both students and staff: the fields of their forms, and how they are saved. */
import { roles } from '../../../../contract/records.ts';
import { mail, mobile, personName, postcode, required, text } from '../../../../contract/rules.ts';
import { bloodGroups, peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { tell } from '../../../frame/shell.ts';
import { schoolDay } from '../../../kit/dates.ts';
import type { Field } from '../../../kit/form.ts';
import { say, texts } from '../../../kit/messages.ts';
import { joinPhones, splitName } from '../../../kit/people.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import { saveWithProof } from './own-number.ts';

const server = serviceOf(peopleService);

export const nameField = {
  name: 'name',
  label: 'Name',
  kind: 'name',
  rule: personName(1, 80),
} as const satisfies Field;
export const phoneField = {
  name: 'phone',
  label: 'Ph No.',
  kind: 'phone',
  rule: mobile(10, 10),
} as const satisfies Field;
export const otherPhoneField = {
  name: 'other',
  label: 'Alt No.',
  kind: 'phone',
  rule: mobile(0, 10),
} as const satisfies Field;
export const mailField = { name: 'mail', label: 'Email', kind: 'mail', rule: mail() } as const satisfies Field;
export const detailFields = [nameField, phoneField, otherPhoneField, mailField] as const;

export const genders = optionsFromLabels({ M: 'Male', F: 'Female', T: 'Other' });

export const bloodGroup = {
  name: 'blood',
  label: 'Blood Group',
  kind: 'select',
  options: bloodGroups.map(value => ({ value, label: value })),
  placeholder: 'Optional',
} as const satisfies Field;

export const dateOfBirth = {
  name: 'birth',
  label: 'DOB',
  kind: 'date',
  rule: required,
  max: schoolDay,
  check: day => (day <= schoolDay() ? undefined : texts.onlyPast),
} as const satisfies Field;

export const personalFields = [
  { name: 'mother', label: 'Mother', rule: text(0, 50) },
  { name: 'father', label: 'Father', rule: text(0, 50) },
  { name: 'address', label: 'Address', rule: text(0, 100) },
  { name: 'postcode', label: 'Pin code', kind: 'number', rule: postcode(0, 6) },
  { name: 'gender', label: 'Gender', kind: 'select', options: genders },
  // May be empty here, since the office doesn't know everybody's date of birth.
  { ...dateOfBirth, rule: text(0, 10) },
  bloodGroup,
] as const satisfies Field[];

export const genderName = (code: string | null) => genders.find(({ value }) => value === code)?.label ?? '';

interface Details {
  name: string;
  phone: string;
  /** The second phone number. */
  other: string | null;
  mail: string | null;
  mother: string | null;
  father: string | null;
  address: string | null;
  gender: string | null;
  birth: string | null;
  blood: string | null;
  postcode: string | null;
}
type FieldName = keyof Details;
const fieldNames = [...detailFields, ...personalFields].map(({ name }) => name);

/** The texts with which the form for changing somebody's details starts. */
export const formValuesOf = (details: Details) =>
  Object.fromEntries(fieldNames.map(name => [name, details[name] ?? ''])) as Record<FieldName, string>;

/** The ids of a student's place before and after the change. They are equal when the student doesn't move. */
interface Move {
  from: string;
  to: string;
}
/** Sent for staff, who belong to no place. */
const noPlace = -1;
/**
 * Saves the fields in `changedFields`, such as "name,phone". The other fields stay as they are stored, since colleagues
 * may have changed them meanwhile. Resolves to the new values of the changed fields, or to undefined when nothing was
 * saved. `move` is given only for students.
 */
export async function saveDetails(
  member: string,
  entered: Record<FieldName, string>,
  changedFields: string,
  move?: Move,
) {
  const { first, last } = splitName(entered.name);
  const { name: _, phone, other, ...details } = entered;
  const changed = fieldNames.filter(name => changedFields.split(',').includes(name));
  const isMoved = move?.from !== move?.to;
  if (!changed.length && !isMoved) {
    say(texts.nothingChanged, 'note');
    return undefined;
  }
  /** `code` is the one-time password that people have to enter when they change their own phone number. */
  const call = (code?: string) =>
    server.changeDetails({
      member,
      role: move ? roles.student : roles.staff,
      first,
      last,
      phones: joinPhones(phone, other),
      ...details,
      from: move?.from ?? noPlace,
      to: move?.to ?? noPlace,
      code,
      // With an empty list, the server saves all fields that older pages have. So "place" is sent when only the place has
      // changed.
      changed: changed.join() || 'place',
    });
  const saved = await saveWithProof(phone, call);
  if (!saved) return undefined;
  // The server returns `number` only when people have changed the number that they sign in with.
  if (saved.number) tell('followNumber', saved.number);
  const values = { ...entered, name: `${first} ${last}`.trim() };
  return Object.fromEntries(changed.map(name => [name, values[name]])) as Partial<typeof values>;
}
