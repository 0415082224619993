/** People who ask about a place: from the first call until the enquiry is closed. */
import { adds, type RowOf, reads, service, sets } from '../service.ts';

export const levels = { L: 'Low', M: 'Medium', H: 'High' } as const;
export const sources = {
  1: 'Reference',
  2: 'Hoarding',
  3: 'Pamphlets',
  4: 'Printed Ad',
  5: 'Online Ad',
} as const;

export const enquiryService = service('dwrCoachingOVService', {
  /** `phones`: the number, "," and the other one, which can be empty. */
  addEnquiry: adds(
    'addEnq',
    'addEnquiry',
    'class:class $bid name phones mail address note:text100 level reminder $eovid source $otype',
  ),
  /** `class`: "0" for all. */
  enquiries: reads('getEnq', 'enquiries', '$bid class $otype', {
    enquiries: 'schRes: id name phone address state:open-O|closed-C level reminder source other?',
  }),
  remarks: reads('getEnqRmk', 'enquiries', 'id:enquiry $otype', { remarks: 'schRes: text day' }),
  /** `change`: "1" saves the details, of which `changed` names the new ones; "2" closes the enquiry. */
  changeEnquiry: sets('updEnq', 'enquiries', 'id:enquiry name phones address reminder change $otype changed?'),
  addRemark: adds('addEnqRmk', 'enquiries', 'id:enquiry text:words50 $otype'),
});
export type Enquiry = RowOf<typeof enquiryService, 'enquiries', 'enquiries'>;
