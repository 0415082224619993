/**
 * Fees of students: the counter, receipts, dues and reminders. What a student owes comes from the server's own records:
 * sums that a page sends along are at most compared with it.
 */
import type { WordOf } from '../kinds.ts';
import { signedPaise } from '../money.ts';
import { orgTypes } from '../records.ts';
import { adds, as, columnList, does, type ReplyOf, type RowOf, reads, service, takesBack, valued } from '../service.ts';
import { profileReaders } from './people.ts';

/**
 * A debit raises what a student owes, a credit lowers it. The line with the balance of earlier receipts is `owedBefore`
 * when it raises the sum, and `paidBefore` when it lowers it.
 */
const lineType = 'credit-C|debit-D|paidBefore-N|owedBefore-P';
const chargeType = 'credit-C|debit-D';
export type ChargeType = WordOf<typeof chargeType>;
export type LineType = WordOf<typeof lineType>;
const receiptColumns = 'id=appId due=fmsg paid=fmsg1 day=notDt';

/** The signed-in student's own receipts, newest first, and the lines of a receipt. */
export const receiptService = service('dwrFCMService', {
  /**
   * `paid` is the sum of all receipts, and `total` is this sum plus what the student still owes. Each of the `receipts`
   * has what was due at that time, and what was paid.
   */
  receipts: reads('getStuReceipt', 'student', '$eovid $sid $hbid $otype $role', {
    total: as<string>('tot'),
    paid: as<string>(),
    receipts: `fcmBeanList: ${receiptColumns}`,
  }),
  receiptLines: reads('getStuReceiptComp', 'student', '$eovid receipt:receipt $otype', {
    lines: `fcmBeanList: name=title day=notDt type:${lineType}=fmsg amount=fmsg1`,
  }),
});

/**
 * A new receipt. The lists have an entry for each line of the receipt, and `lines` has the keys that `openFees`
 * returned. `total` is the sum of the chosen fees, `paid` what the student pays, and `name` the student's name.
 */
const receiptParams =
  `names[] days[] amounts[] total types:${lineType}[] paid:sum student:student $session lines[] name` as const;
/** A new charge. `kinds` has the key of its kind, which `feeKinds` returns. */
const chargeParams = `names[] kinds[] days:day[] amounts:paise[] types:${chargeType}[] notes:text30[]` as const;
const howPaid = 'mode:mode day:day details:text100[]';
/** A fee that the student owes, or a credit. */
const openFees = columnList(
  'name=componentName',
  'quantity#=quantity',
  'amount=amount',
  /** What remains of the amount after `waivedByRule` and `waivedByHand`. */
  'due=camt',
  /**
   * How much of the amount a rule has waived, and how much a person has. From this server both are "0", because it books
   * a reduction as a credit with a line of its own.
   */
  'waivedByRule=wamt',
  'waivedByHand=mwav',
  'day=fromDate',
  `type:${chargeType}=ttype`,
  'id=transId',
  'key=xt',
);

const cancellableReceipts = columnList(
  receiptColumns,
  /** With `newest`, a receipt can be cancelled as long as it is the first of the list. */
  'cancellable:never-N|newest-Y|always-A=title',
  /** The balance after a receipt is `due` minus `paid` plus `more`. This server always sends 0. */
  'more=key',
  /** Why the receipt can't be cancelled. */
  'keptBecause=reason?',
);

export const counterService = service('dwrChatService', {
  receipts: reads('getStuReceipt', profileReaders, 'student:student $session $bid $otype $role', {
    receipts: `fcmBeanList: ${cancellableReceipts}`,
  }),
  /** `settled` is a receipt's id: this receipt and all older ones can't be cancelled any more. */
  receiptLines: reads('getStuReceiptComp', profileReaders, 'student:student receipt:receipt $otype', {
    settled: valued('number', 'xi'),
    lines: `fcmBeanList: name=title day=notDt type:${lineType}=fmsg amount=fmsg1`,
  }),
  /** `owed` is the student's balance afterwards. */
  cancelReceipt: takesBack(
    'cancelReceiptN',
    'addFee',
    'student:student $session classId receipt:receipt paid $bid $hbid $eovid $otype name',
    { owed: as<string>('dt') },
  ),

  /**
   * `balance` is what earlier receipts left open. It becomes the last line of the next receipt, and `key` is the key of
   * that line for `addReceipt`.
   */
  openFees: reads('getFeeDtlsN', 'addFee', '$otype student:student classId $session $bid $hbid', {
    balance: as<string>(),
    key: as<string>('xi'),
    lines: `feeComponentList: ${openFees}`,
  }),
  /** The banks whose cheques and drafts are accepted. */
  banks: reads('getBank', 'addFee', '', { banks: 'schRes: name' }),
  /**
   * For example, a student owes 500 from earlier receipts. Fees of 2,000 are chosen, and the student pays 3,000. Then
   * `previous` is 500, `total` 2000, `payable` 2500 and `paid` 3000. The 500 are also the last line of the receipt. The
   * call is refused when `paid` is less than `payable`, or when the server has another `payable` by now.
   *
   * `details` are the reference, the bank and the cheque's day. `waived` has the `waivedByHand` of each line. `sameName`
   * is the student's name once more.
   */
  addReceipt: adds(
    'createReceiptS',
    'addFee',
    `${receiptParams} ${howPaid} classId waived[] previous payable $otype $bid $hbid $oid $eovid sameName`,
  ),
  deleteCharge: takesBack(
    'deleteUbTransaction',
    'addFee',
    'charge:charge student:student amount type name $bid $otype $eovid',
  ),
  feeKinds: reads('retrieveFeeComponentList', 'addFee', '$hbid', {
    kinds: 'feeComponentList: key=xco name=componentName id=componentId',
  }),
  /**
   * Adds one charge or credit: each list has a single entry. `seen` is the balance that the person saw. When there is
   * another balance by now, the call is refused, and `owed` is the new one. The server makes no use of `billed`, `draft`
   * and `none`.
   */
  addCharge: adds(
    'saveDraftS',
    'addFee',
    `${chargeParams} student:student $session classId billed:yes draft:yes none[] $bid $hbid $otype $eovid seen?`,
    { owed: as<string | undefined>('dt') },
  ),
});
export type OpenFee = RowOf<typeof counterService, 'openFees', 'lines'>;
/** What is due of a fee in paise, negative for a credit. */
export const signedDue = ({ due, type }: Pick<OpenFee, 'due' | 'type'>) =>
  (type === 'credit' ? -1 : 1) * signedPaise(due);

export const duesService = service('dwrCoachingOVService', {
  balances: reads('getStuBtchBal', 'addFee', 'place:place $bid $otype $session', {
    students: 'schRes: name id balance phones key=xd',
  }),
  /** `classId` and `place` name the student's newest class and its section, or the newest course and its batch. */
  dues: reads('getDuesLst', 'dues', '$bid $otype $session', {
    students: 'schRes: id name balance phones placeName classId? place? key=xd',
  }),
  duesLines: reads('getDuesComp', 'dues', '$bid student:student $otype', {
    lines: `schRes: name day amount type:${lineType}`,
  }),
  /**
   * Reminds students in the app, and with `sms` also by SMS. `unreached` is the number of those who can't open the app any
   * more, and got no SMS. The server ignores the balances and names.
   */
  remind: does('feeNotify', 'dues', 'students:student[] balances[] names[] $bid sms:yes $otype $eovid', {
    unreached: valued('number?', 'lft'),
  }),
});
export type Balance = RowOf<typeof duesService, 'balances', 'students'>;
export type Owing = RowOf<typeof duesService, 'dues', 'students'>;

const bookingType = 'payment-P|charge-D|discount-C';
const bookingParams = `type:${bookingType} mode:mode day:day amount:paise note:text50` as const;
/** The counter of a coaching institute. Payments lower the balance: nobody chooses the fees that they are for. */
export const accountService = service(
  'dwrCoachingOVService',
  {
    /**
     * `seen` is the balance that the person saw: the call is refused when there is another balance by now. `owed` is
     * the balance afterwards, also when the call was refused. The server makes no use of `phone` and `first`, the
     * student's first name.
     */
    book: adds(
      'addFees',
      'addFee',
      `${bookingParams} student:student batch:batch classId phone first $bid $otype $eovid seen?`,
      { owed: as<string>('dt') },
    ),
    /** Newest first. A payment is a `credit` with a `mode`. It has a `receipt` only if it can be cancelled. */
    bookings: reads('getUnbldTrans', 'addFee', 'student:student $bid $otype', {
      bookings: `schRes: day type:${chargeType} amount note? mode? receipt?`,
    }),
    /** The money received for a batch: the total of all time, and the sum of each day between two days. */
    collected: reads('getBtchTrans', 'finance', 'batch:batch $bid from:day to:day $otype', {
      total: as<string>('xl'),
      days: 'schRes: day amount',
    }),
  },
  { onlyFor: orgTypes.coaching },
);
export type Collected = ReplyOf<typeof accountService, 'collected'>;
export type AccountBooking = RowOf<typeof accountService, 'bookings', 'bookings'>;
