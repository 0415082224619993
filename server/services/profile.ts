/** Handlers for the search for people and the profile of a student. */
import { activityCodes } from '../../contract/codes.ts';
import { rupees } from '../../contract/money.ts';
import { plainName } from '../../contract/names.ts';
import { roles } from '../../contract/records.ts';
import { profileService, sessionIdIn, sessionText } from '../../contract/services/people.ts';
import type { Caller } from '../domain/accounts.ts';
import { classGroupOf } from '../domain/chat.ts';
import { membersOf } from '../domain/chat-members.ts';
import { sessionOf } from '../domain/classes.ts';
import { wireTime } from '../domain/clock.ts';
import { balanceOf } from '../domain/fees.ts';
import { tellApart } from '../domain/namesakes.ts';
import {
  addRemark,
  attendanceOf,
  type BranchPerson,
  hasGoneOn,
  profileOf,
  remarksOn,
  searchPeople,
  siblingsOf,
} from '../domain/profile.ts';
import { signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/** The signed id with which pages ask for a person's profile. */
const keyOf = ({ id }: { id: number }) => signedKey('member', id);
/** Both phone numbers of a person, as in "9000000001,9000000002", or the only one. */
const phonesOf = ({ phone, other }: { phone: string; other: string | null }) => (other ? `${phone},${other}` : phone);
const personRow = (person: BranchPerson) => ({
  name: person.name,
  id: person.id,
  key: keyOf(person),
  place: person.section,
  classId: person.class,
  className: person.className,
  placeName: person.sectionName,
});

/** What the search shows below a name: the class of a student, or the phone number of a colleague. */
const listedWith = ({ role, phone, className, sectionName }: BranchPerson) =>
  role === roles.student ? `${className} ${sectionName}` : phone;

/** The academic session that a page works in, or the one that runs when the page names none. */
const sessionOrRunning = (caller: Caller, id: string) =>
  sessionOf(caller, id) ?? sessionOf(caller, caller.academicSession);

serve(profileService, {
  search(caller, { text: typed, session: pageSessionText }) {
    const session = sessionOrRunning(caller, sessionIdIn(pageSessionText));
    const text = plainName(typed);
    const found = text ? searchPeople(caller, text, session) : [];
    return {
      people: tellApart(found, listedWith).map(person => ({
        ...personRow(person),
        role: person.role,
        phones: phonesOf(person),
      })),
      session: session ? sessionText(session) : '',
    };
  },

  student(caller, { student, session: sessionId }) {
    const session = sessionOrRunning(caller, sessionId);
    const profile = profileOf(student);
    const attendance = attendanceOf(student, session);
    return {
      students: [{ ...profile, phones: phonesOf(profile), balance: rupees(balanceOf(student.id)) }],
      siblings: siblingsOf(caller, student, session).map(personRow),
      attendance: attendance?.days ?? '',
      attendanceStarts: attendance?.starts ?? null,
      // The field is set only for students who were promoted. For all others it travels as null, not as "0".
      promoted: hasGoneOn(student, session, sessionOf(caller, caller.academicSession)) ? true : null,
    };
  },

  remarks: (_, { student }) => ({
    remarks: remarksOn(student).map(({ time, ...remark }) => ({ ...remark, time: wireTime(time) })),
  }),
  addRemark(caller, { student, text }) {
    addRemark(caller, student, text);
    return {};
  },

  /** Finds the chat group through which a message to this student alone is sent. */
  addressee(caller, { student, place }) {
    const group = classGroupOf(caller, place);
    if (!group) return { errorCode: activityCodes.noGroup };
    const id = String(student.id);
    const isMember = membersOf(group, id).length > 0;
    return isMember ? { group: String(group.id), id } : { errorCode: activityCodes.notRegistered };
  },
});
