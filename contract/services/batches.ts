/**
 * What coaching institutes have in the place of classes and sections: courses with their subjects, and the batches of a
 * course, each with its dates, fees and weekly lessons. A student can be in several batches.
 */
import { as, method, service } from '../service.ts';

const added = { lastInsertId: as<number>() };
const anyList = ['mnMnu_1', 'mnMnu_5', 'mnMnu_9', 'mnMnu_12', 'mnMnu_20'] as const;

export const courseService = service(
  'dwrCoachingOVService',
  {
    /** `list`: "1" with the number of running batches, "2" the courses, "3" with the number of their open enquiries. */
    getCourseLst: method(anyList, '$bid $hbid $otype list', {
      /** Goes back with a new course. */
      xl: as<string>(),
      schRes: 'id name batches? enquiries?',
    }),
    addCls: method('mnMnu_20', 'key name $otype', added),
    updCls: method('mnMnu_20', 'id:class name $otype'),
    delCourse: method('mnMnu_20', 'id:class $otype'),
    getSub: method('mnMnu_20', 'id:class $otype', { schRes: 'id name' }),
    insSub: method('mnMnu_20', 'name id:class $otype', added),
    updSub: method('mnMnu_20', 'name id:subject $otype'),
    delSub: method('mnMnu_20', 'id:subject $otype'),
  },
  'Orvell',
  'C',
);

export const batchService = service(
  'dwrCoachingOVService',
  {
    /** With the batches come who can teach them, and what. */
    getBatchLst: method('mnMnu_1', 'id:class $bid $otype', {
      schRes: 'id name starts ends? students',
      maxList: 'id name',
      subLst: 'id name',
    }),
    /** `until`: the last day on which its students may sign in. Weekday 0 is Sunday. */
    getBatchDtls: method('mnMnu_1', 'id:batch $otype', {
      schRes: 'name starts ends? until? admissionFee monthlyFee',
      subLst: 'id weekday subject teacher starts ends?',
      /** The weekday that is shown first. */
      freason: as<string>(),
    }),
    /** `change`: "1" saves the batch `id`, of which `changed` names the new fields; "2" adds one to the course `id`. */
    updBatchDtls: method(
      ['mnMnu_1', 'mnMnu_12'],
      'name starts ends until admissionFee# monthlyFee# id# $otype $bid change $oid changed?',
    ),
    addSlot: method('mnMnu_1', 'weekday subject:subject teacher:teacher batch:batch starts ends $otype', added),
    dltSlot: method('mnMnu_1', 'id:slot $otype'),
  },
  'Orvell',
  'C',
);
