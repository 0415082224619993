/**
 * What coaching institutes have in the place of classes and sections: courses with their subjects, and the batches of a
 * course, each with its dates, fees and weekly lessons. A student can be in several batches.
 */
import { orgTypes } from '../records.ts';
import { adds, as, type ReplyOf, type RowOf, reads, service, sets, takesBack, valued } from '../service.ts';

const added = { id: as<number>('lastInsertId') };
const anyList = ['batches', 'enquiries', 'addEnquiry', 'addBatch', 'courses'] as const;

export const courseService = service(
  'dwrCoachingOVService',
  {
    /** `batches`: how many run; `enquiries`: how many are open. */
    courses: reads('getCourseLst', anyList, '$bid $hbid $otype list:withBatches-1|names-2|withEnquiries-3', {
      /** Goes back with a new course. */
      key: as<string>('xl'),
      classes: 'schRes: id name batches#? enquiries#?',
    }),
    addCourse: adds('addCls', 'courses', 'key name:words50 $otype', added),
    renameCourse: sets('updCls', 'courses', 'course:class name:words50 $otype'),
    deleteCourse: takesBack('delCourse', 'courses', 'course:class $otype'),
    subjects: reads('getSub', 'courses', 'course:class $otype', { subjects: 'schRes: id name' }),
    addSubject: adds('insSub', 'courses', 'name:words50 course:class $otype', added),
    renameSubject: sets('updSub', 'courses', 'name:words50 subject:subject $otype'),
    deleteSubject: takesBack('delSub', 'courses', 'subject:subject $otype'),
  },
  'Orvell',
  orgTypes.coaching,
);

export const batchService = service(
  'dwrCoachingOVService',
  {
    /** With the batches come who can teach them, and what. `gone`: is named by earlier lessons alone. */
    batches: reads('getBatchLst', 'batches', 'course:class $bid $otype', {
      batches: 'schRes: id name starts ends? students#',
      teachers: 'maxList: id name gone:yes',
      subjects: 'subLst: id name',
    }),
    /** `until`: the last day on which its students may sign in. Weekday 0 is Sunday. */
    batch: reads('getBatchDtls', 'batches', 'batch:batch $otype', {
      batches: 'schRes: name starts ends? until? admissionFee monthlyFee',
      slots: 'subLst: id weekday subject teacher starts ends?',
      /** The weekday that is shown first. */
      weekday: valued('number', 'freason'),
    }),
    /** `id`: the batch to save, of which `changed` names the new fields, or the course to add one to. */
    saveBatch: sets(
      'updBatchDtls',
      ['batches', 'addBatch'],
      'name:words50 starts:day ends:day until:day? admissionFee:sum monthlyFee:sum id# $otype $bid change:save-1|add-2 $oid changed?',
    ),
    addSlot: adds(
      'addSlot',
      'batches',
      'weekday:0|1|2|3|4|5|6 subject:subject teacher:teacher batch:batch starts:time ends:time? $otype',
      added,
    ),
    deleteSlot: takesBack('dltSlot', 'batches', 'slot:slot $otype'),
  },
  'Orvell',
  orgTypes.coaching,
);
export type Batches = ReplyOf<typeof batchService, 'batches'>;
export type Slot = RowOf<typeof batchService, 'batch', 'slots'>;
