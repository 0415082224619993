/** Finding people, and the profile of a student. */
import { rupees } from '../../contract/money.ts';
import { profileService } from '../../contract/services/people.ts';
import type { Caller } from '../domain/accounts.ts';
import { sessionOf } from '../domain/classes.ts';
import { wireTime } from '../domain/clock.ts';
import { balanceOf } from '../domain/fees.ts';
import {
  attendanceOf,
  find,
  hasGoneOn,
  type Known,
  profileOf,
  remark,
  remarksOn,
  siblingsOf,
} from '../domain/profile.ts';
import { opaque } from '../domain/secrets.ts';
import { invalid, serve } from '../remoting.ts';

/** The opaque id of somebody, as profiles are asked for. */
const keyOf = ({ id }: { id: number }) => opaque('member', id);
const phonesOf = ({ phone, other }: { phone: string; other: string | null }) => (other ? `${phone},${other}` : phone);
const text = (id: number | null) => (id === null ? null : String(id));
const knownToWire = (one: Known) => ({
  name: one.name,
  id: String(one.id),
  key: keyOf(one),
  place: text(one.section),
  classId: text(one.class),
});

/** The academic session that a page works in, or the one that runs. */
const sessionOr = (caller: Caller, id: string) => sessionOf(caller, id) ?? sessionOf(caller, caller.session);

serve(profileService, {
  dashSearch(caller, { text: typed, session: sent }) {
    const session = sessionOr(caller, sent.split('@')[0]!);
    const found = typed.trim() ? find(caller, typed.trim(), session) : [];
    return {
      userDetailsList: found.map(one => ({
        ...knownToWire(one),
        role: one.role,
        className: one.className,
        placeName: one.sectionName,
        phones: phonesOf(one),
      })),
      sesId: session ? [session.id, session.starts, session.ends].join('@') : '',
    };
  },

  getUsrDtls(caller, { key: student, session: sent }) {
    const session = sessionOr(caller, sent);
    const profile = profileOf(student);
    return {
      userDetailsList: [{ ...profile, phones: phonesOf(profile), fees: rupees(balanceOf(student.id)) }],
      relList: siblingsOf(caller, student, session).map(knownToWire),
      att: attendanceOf(student, session),
      nxtSec: hasGoneOn(student, session, sessionOf(caller, caller.session)) ? '1' : null,
    };
  },

  getRmkList: (_, { key: student }) => ({
    suggestionList: remarksOn(student).map(({ time, ...remark }) => ({ ...remark, time: wireTime(time) })),
  }),
  addRmk(caller, { key: student, text }) {
    if (!text.trim() || text.length > 500) return invalid;
    remark(caller, student, text.trim());
    return {};
  },
});
