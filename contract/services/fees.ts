/**
 * What students owe and pay: the counter, receipts, dues with their reminders. The server takes every amount from its own
 * records; what a page sends beside them only has to agree.
 */
import { as, method, service } from '../service.ts';
import { profile } from './people.ts';

/** "D" raises what is owed, "C" lowers it; on receipts "P" and "N" do so for the balance that was carried over. */
export type LineType = 'C' | 'D' | 'N' | 'P';

/** Receipts of oneself, newest first, and what stands on each. */
export const receiptService = service('dwrFCMService', {
  getStuReceipt: method('student', '$eovid $sid $hbid $otype $role', {
    tot: as<string>(),
    paid: as<string>(),
    fcmBeanList: 'id=appId due=fmsg paid=fmsg1 day=notDt',
  }),
  getStuReceiptComp: method('student', '$eovid id:receipt $otype', {
    fcmBeanList: 'name=title day=notDt type=fmsg amount=fmsg1',
  }),
});

const sheet = 'names[] days[] amounts[] total types[] paid student:student $session lines[] name';
const newLine = 'names[] components[] days[] amounts[] types[] notes[]';

export const counterService = service('dwrChatService', {
  /** `cancellable`: "N", "Y" while it is the newest, or "A" for always; `more` is added to the balance. */
  getStuReceipt: method(profile, 'student:student $session $bid $otype $role', {
    fcmBeanList: 'id=appId due=fmsg paid=fmsg1 day=notDt cancellable=title more=key',
  }),
  /** `xi`: receipts up to this one can't be cancelled any more. */
  getStuReceiptComp: method(profile, 'student:student id:receipt $otype', {
    xi: as<string>(),
    fcmBeanList: 'name=title day=notDt type=fmsg amount=fmsg1',
  }),
  /** `dt`: what the student owes afterwards. */
  cancelReceiptN: method('mnMnu_16', 'student:student $session class id:receipt paid $bid $hbid $eovid $otype name', {
    dt: as<string>(),
  }),

  /** `balance`: what the receipts so far have left open; `xi` names it as a line of the next one. */
  getFeeDtlsN: method('mnMnu_16', '$otype student:student class $session $bid $hbid', {
    balance: as<string>(),
    xi: as<string>(),
    feeComponentList:
      'name=componentName quantity=quantity amount=amount due=camt waived=wamt byHand=mwav day=fromDate type=ttype id=transId key=xt',
  }),
  /** The last of the lines is the carried balance. `details`: reference, bank and cheque day. */
  createReceiptS: method(
    'mnMnu_16',
    `${sheet} mode day details[] class waived[] previous payable $otype $bid $hbid $oid $eovid sameName`,
  ),
  deleteUbTransaction: method('mnMnu_16', 'id:charge student:student amount type name $bid $otype $eovid'),
  getBank: method('staff', '', { schRes: 'name' }),
  retrieveFeeComponentList: method('mnMnu_16', '$hbid', {
    feeComponentList: 'key=xco name=componentName id=componentId',
  }),
  /** A line of one's own; the lists have one entry each. `seen` is the balance on which it was based. */
  saveDraftS: method(
    'mnMnu_16',
    `${newLine} student:student $session class billed draft none[] $bid $hbid $otype $eovid seen?`,
  ),
});

export const duesService = service('dwrCoachingOVService', {
  getStuBtchBal: method('mnMnu_16', 'place:place $bid $otype', { schRes: 'name id balance phones student=xd' }),
  getDuesLst: method('mnMnu_4', '$bid $otype $session', { schRes: 'id name balance phones place' }),
  getDuesComp: method('mnMnu_4', '$bid student:student $otype', { schRes: 'name day amount type' }),
  /** `sms`: "Y" also by SMS, "N" in the app alone. */
  feeNotify: method('mnMnu_4', 'students:student[] balances[] names[] $bid sms $otype $eovid'),
});

/** The counter of a coaching institute books against the balance, without receipts that list every fee. */
export const accountService = service(
  'dwrCoachingOVService',
  {
    /**
     * `type`: "P" paid, "D" charged, "C" a discount. `seen` is the balance on which it was based: nothing is booked when
     * there is another one by now. `dt` is the new balance, also of a refusal.
     */
    addFees: method(
      'mnMnu_16',
      'type mode day amount# note student:student place:batch classId phone first $bid $otype $eovid seen?',
      { dt: as<string>() },
    ),
    /** Newest first; a charge has no mode, and `receipt` is there as long as a payment can be cancelled. */
    getUnbldTrans: method('mnMnu_16', 'student:student $bid $otype', {
      schRes: 'day type amount note? mode? receipt?',
    }),
    /** What came for a batch: in all, and between two days. */
    getBtchTrans: method('mnMnu_23', 'place:batch $bid from to $otype', { xl: as<string>(), schRes: 'day amount' }),
  },
  'Orvell',
  'C',
);
