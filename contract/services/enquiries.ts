/** Enquiries: people who ask about a place in a class or course, from their first call until the enquiry is closed. */
import { adds, type RowOf, reads, service, sets } from '../service.ts';

/** How interested somebody is in the place. */
export const levels = { low: 'Low', medium: 'Medium', high: 'High' } as const;
export type Level = keyof typeof levels;
/** Behind each word of `levelKind` and `sourceKind` is the letter or digit that travels and is stored. */
export const levelKind = 'low-L|medium-M|high-H';
/** Where somebody heard of the institute. */
export const sources = {
  reference: 'Reference',
  hoarding: 'Hoarding',
  pamphlets: 'Pamphlets',
  printedAd: 'Printed Ad',
  onlineAd: 'Online Ad',
} as const;
export type Source = keyof typeof sources;
export const sourceKind = 'reference-1|hoarding-2|pamphlets-3|printedAd-4|onlineAd-5';

/** A list of enquiries has this many closed ones at most, the newest ones. */
export const mostClosedEnquiries = 300;
export const enquiryService = service('dwrCoachingOVService', {
  /**
   * `phones`: the number and an alternate one, which can be empty: "9800000001,". `reminder`: the day on which to call
   * again.
   */
  addEnquiry: adds(
    'addEnq',
    'addEnquiry',
    `class:class $bid name phones mail address note:text100 level:${levelKind} reminder $eovid source:${sourceKind} $otype`,
  ),
  /** `classId` can be `allClasses` (`classes.ts`). `other` is the alternate phone number. */
  enquiries: reads('getEnq', 'enquiries', '$bid classId $otype', {
    enquiries: `schRes: id name phone address state:open-O|closed-C level:${levelKind} reminder source:${sourceKind} other?`,
  }),
  remarks: reads('getEnqRmk', 'enquiries', 'enquiry:enquiry $otype', { remarks: 'schRes: text time' }),
  /** Closes the enquiry, or saves its details. `changed` has the names of the changed fields. */
  changeEnquiry: sets(
    'updEnq',
    'enquiries',
    'enquiry:enquiry name phones address reminder change:save-1|close-2 $otype changed?',
  ),
  addRemark: adds('addEnqRmk', 'enquiries', 'enquiry:enquiry text:words50 $otype'),
});
export type Enquiry = RowOf<typeof enquiryService, 'enquiries', 'enquiries'>;
