/**
 * What students owe and pay: the counter, receipts, dues with their reminders. The server takes every amount from its own
 * records; what a page sends beside them only has to agree.
 */
import type { Choice } from '../kinds.ts';
import { signedPaise } from '../money.ts';
import { orgTypes } from '../records.ts';
import { adds, as, does, type ReplyOf, type RowOf, reads, service, takesBack, valued } from '../service.ts';
import { profile } from './people.ts';

/** A debit raises what is owed, a credit lowers it; `owedBefore` and `paidBefore` do so for the carried balance. */
const lineType = 'credit-C|debit-D|paidBefore-N|owedBefore-P';
const chargeType = 'credit-C|debit-D';
export type ChargeType = Choice<typeof chargeType>;
export type LineType = Choice<typeof lineType>;

/** Receipts of oneself, newest first, and what stands on each. */
export const receiptService = service('dwrFCMService', {
  receipts: reads('getStuReceipt', 'student', '$eovid $sid $hbid $otype $role', {
    due: as<string>('tot'),
    paid: as<string>(),
    receipts: 'fcmBeanList: id=appId due=fmsg paid=fmsg1 day=notDt',
  }),
  receiptLines: reads('getStuReceiptComp', 'student', '$eovid receipt:receipt $otype', {
    lines: `fcmBeanList: name=title day=notDt type:${lineType}=fmsg amount=fmsg1`,
  }),
});

const sheet =
  `names[] days[] amounts[] total types:${lineType}[] paid:sum student:student $session lines[] name` as const;
const newLine = `names[] components[] days:day[] amounts:paise[] types:${chargeType}[] notes:text30[]` as const;

export const counterService = service('dwrChatService', {
  /** `cancellable`: `newest` as long as it is that; `stays` says why not; `more` is added to the balance. */
  receipts: reads('getStuReceipt', profile, 'student:student $session $bid $otype $role', {
    receipts:
      'fcmBeanList: id=appId due=fmsg paid=fmsg1 day=notDt cancellable:never-N|newest-Y|always-A=title more=key stays=reason?',
  }),
  /** `settled`: receipts up to this one can't be cancelled any more. */
  receiptLines: reads('getStuReceiptComp', profile, 'student:student receipt:receipt $otype', {
    settled: valued('number', 'xi'),
    lines: `fcmBeanList: name=title day=notDt type:${lineType}=fmsg amount=fmsg1`,
  }),
  /** `owed`: what the student owes afterwards. */
  cancelReceipt: takesBack(
    'cancelReceiptN',
    'addFee',
    'student:student $session classId receipt:receipt paid $bid $hbid $eovid $otype name',
    { owed: as<string>('dt') },
  ),

  /** `balance`: what the receipts so far have left open; `key` names it as a line of the next one. */
  openFees: reads('getFeeDtlsN', 'addFee', '$otype student:student classId $session $bid $hbid', {
    balance: as<string>(),
    key: as<string>('xi'),
    lines: `feeComponentList: name=componentName quantity#=quantity amount=amount due=camt waived=wamt byHand=mwav day=fromDate type:${chargeType}=ttype id=transId key=xt`,
  }),
  /** Whose cheques and drafts are taken. */
  banks: reads('getBank', 'addFee', '', { banks: 'schRes: name' }),
  /** The last of the lines is the carried balance. `details`: reference, bank and cheque day. */
  addReceipt: adds(
    'createReceiptS',
    'addFee',
    `${sheet} mode:mode day:day details:text50[] classId waived[] previous payable $otype $bid $hbid $oid $eovid sameName`,
  ),
  deleteCharge: takesBack(
    'deleteUbTransaction',
    'addFee',
    'charge:charge student:student amount type name $bid $otype $eovid',
  ),
  feeKinds: reads('retrieveFeeComponentList', 'addFee', '$hbid', {
    kinds: 'feeComponentList: key=xco name=componentName id=componentId',
  }),
  /** A line of one's own; the lists have one entry each. `seen` is the balance on which it was based, `owed` the newer one of a refusal. */
  addCharge: adds(
    'saveDraftS',
    'addFee',
    `${newLine} student:student $session classId billed:yes draft:yes none[] $bid $hbid $otype $eovid seen?`,
    { owed: as<string | undefined>('dt') },
  ),
});
export type OpenFee = RowOf<typeof counterService, 'openFees', 'lines'>;
/** In paise; a credit is below zero. */
export const signedDue = ({ due, type }: Pick<OpenFee, 'due' | 'type'>) =>
  (type === 'credit' ? -1 : 1) * signedPaise(due);

export const duesService = service('dwrCoachingOVService', {
  balances: reads('getStuBtchBal', 'addFee', 'place:place $bid $otype $session', {
    students: 'schRes: name id balance phones student=xd',
  }),
  /** `batch`: for which a coaching student pays, the newest one. */
  dues: reads('getDuesLst', 'dues', '$bid $otype $session', {
    students: 'schRes: id name balance phones place classId? batch? student=xd',
  }),
  duesLines: reads('getDuesComp', 'dues', '$bid student:student $otype', {
    lines: `schRes: name day amount type:${lineType}`,
  }),
  /** `sms`: also by SMS, not in the app alone. */
  remind: does('feeNotify', 'dues', 'students:student[] balances[] names[] $bid sms:yes $otype $eovid'),
});
export type Balance = RowOf<typeof duesService, 'balances', 'students'>;
export type Owing = RowOf<typeof duesService, 'dues', 'students'>;

const bookingType = 'payment-P|charge-D|discount-C';
/** The counter of a coaching institute books against the balance, without receipts that list every fee. */
export const accountService = service(
  'dwrCoachingOVService',
  {
    /**
     * `seen` is the balance on which an entry was based: nothing is booked when there is another one by now. `owed` is the
     * new balance, also of a refusal.
     */
    book: does(
      'addFees',
      'addFee',
      `type:${bookingType} mode:mode day:day amount:paise note:text50 student:student batch:batch classId phone first $bid $otype $eovid seen?`,
      { owed: as<string>('dt') },
    ),
    /** Newest first; a charge has no mode, and `receipt` is there as long as a payment can be cancelled. */
    bookings: reads('getUnbldTrans', 'addFee', 'student:student $bid $otype', {
      bookings: `schRes: day type:${chargeType} amount note? mode? receipt?`,
    }),
    /** What came for a batch: in all, and between two days. */
    collected: reads('getBtchTrans', 'finance', 'batch:batch $bid from:day to:day $otype', {
      total: as<string>('xl'),
      days: 'schRes: day amount',
    }),
  },
  'Orvell',
  orgTypes.coaching,
);
export type Collected = ReplyOf<typeof accountService, 'collected'>;
export type AccountBooking = RowOf<typeof accountService, 'bookings', 'bookings'>;
