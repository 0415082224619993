/**
 * Courses and batches, which a coaching institute has instead of classes and sections. A course has subjects; each of
 * its batches has dates, fees and weekly lessons. A student can be in several batches.
 */
import { orgTypes } from '../records.ts';
import { adds, as, type ReplyOf, type RowOf, reads, service, sets, takesBack, valued } from '../service.ts';

const added = { id: as<number>('lastInsertId') };
/** The list of courses is needed by everybody who has one of these rights. */
const coursesRights = ['batches', 'enquiries', 'addEnquiry', 'addBatch', 'courses'] as const;

export const coachingCourseService = service(
  'dwrCoachingOVService',
  {
    /** `batches`: the number of running batches. `enquiries`: the number of open enquiries. */
    courses: reads('getCourseLst', coursesRights, '$bid $hbid $otype list:withBatches-1|names-2|withEnquiries-3', {
      /** The id of the head branch. `addCourse` has a parameter for it, which the server ignores. */
      headBranch: as<string>('xl'),
      classes: 'schRes: id name batches#? enquiries#?',
    }),
    addCourse: adds('addCls', 'courses', 'headBranch name:words50 $otype', added),
    renameCourse: sets('updCls', 'courses', 'course:class name:words50 $otype'),
    deleteCourse: takesBack('delCourse', 'courses', 'course:class $otype'),
    subjects: reads('getSub', 'courses', 'course:class $otype', { subjects: 'schRes: id name' }),
    addSubject: adds('insSub', 'courses', 'name:words50 course:class $otype', added),
    renameSubject: sets('updSub', 'courses', 'name:words50 subject:subject $otype'),
    deleteSubject: takesBack('delSub', 'courses', 'subject:subject $otype'),
  },
  { onlyFor: orgTypes.coaching },
);
const batchDetails = 'name:words50 starts:day ends:day until:day? admissionFee:sum monthlyFee:sum';

export const batchService = service(
  'dwrCoachingOVService',
  {
    /**
     * The batches of a course, with the teachers and subjects that their lessons can have. `gone`: the teacher has
     * left, and is listed only because lessons still name this teacher.
     */
    batches: reads('getBatchLst', 'batches', 'course:class $bid $otype', {
      batches: 'schRes: id name starts ends? students#',
      teachers: 'maxList: id name gone:yes',
      subjects: 'subLst: id name',
    }),
    /**
     * `ends`: the last day of lessons. `until`: the last day on which the batch's students may sign in. `weekday`: 0 is
     * Sunday.
     */
    batch: reads('getBatchDtls', 'batches', 'batch:batch $otype', {
      batches: 'schRes: name starts ends? until? admissionFee monthlyFee',
      slots: 'subLst: id weekday subject teacher starts ends?',
      /** The weekday that is shown first. */
      weekday: valued('number', 'freason'),
    }),
    /**
     * If `change` is "save", `id` is the batch, and `changed` has the names of the changed fields. If it is "add", `id`
     * is the course that gets a new batch. Both travel as one method.
     */
    saveBatch: sets(
      'updBatchDtls',
      ['batches', 'addBatch'],
      `${batchDetails} id# $otype $bid change:save-1|add-2 $oid changed?`,
    ),
    addSlot: adds(
      'addSlot',
      'batches',
      'weekday:0|1|2|3|4|5|6 subject:subject teacher:teacher batch:batch starts:time ends:time? $otype',
      added,
    ),
    deleteSlot: takesBack('dltSlot', 'batches', 'slot:slot $otype'),
  },
  { onlyFor: orgTypes.coaching },
);
/** The batches of a course, with the teachers and subjects that their lessons can have. */
export type CourseBatches = ReplyOf<typeof batchService, 'batches'>;
export type Slot = RowOf<typeof batchService, 'batch', 'slots'>;
