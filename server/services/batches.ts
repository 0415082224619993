/** The handlers of batches, with their dates, fees and weekly lessons. */
import { rupees } from '../../contract/money.ts';
import { holds } from '../../contract/rights.ts';
import { batchService } from '../../contract/services/batches.ts';
import {
  addSlot,
  type BatchDetails,
  batchesOf,
  batchOf,
  hasSlot,
  removeSlot,
  saveBatch,
  slotsIn,
  teachersOf,
} from '../domain/batches.ts';
import { withChanges } from '../domain/changes.ts';
import { refreshGroups } from '../domain/chat-audience.ts';
import { classOf, subjectsOf } from '../domain/classes.ts';
import { noLastDay, today } from '../domain/clock.ts';
import { duplicate } from '../domain/names.ts';
import { tellApart } from '../domain/namesakes.ts';
import { invalid, notAllowed } from '../domain/refusals.ts';
import { weekdayOf } from '../domain/timetable.ts';
import { serve } from '../remoting.ts';

serve(batchService, {
  batches: (caller, { course }) => ({
    batches: batchesOf(caller, course),
    teachers: tellApart(teachersOf(caller, course)),
    subjects: subjectsOf(course),
  }),
  batch: (_, { batch }) => ({
    batches: [{ ...batch, admissionFee: rupees(batch.admissionFee), monthlyFee: rupees(batch.monthlyFee) }],
    slots: slotsIn(batch),
    weekday: weekdayOf(today()),
  }),

  saveBatch(caller, { id: batchOrCourse, change, changed: changedFields, until, ...sent }) {
    // For a new batch, the call has the id of its course.
    const isNew = change === 'add';
    if (!holds(caller, isNew ? 'addBatch' : 'batches')) return notAllowed;
    const batch = isNew ? undefined : batchOf(caller, batchOrCourse);
    const course = isNew ? classOf(caller, String(batchOrCourse))?.id : batch?.class;
    if (!course) return notAllowed;
    // `ends` is the last day of the batch, and `until` the last day on which its students may sign in.
    const entered: BatchDetails = { ...sent, until: until ?? null };
    const details = batch ? withChanges(batch, entered, changedFields) : entered;
    if ((details.ends ?? noLastDay) < details.starts) return invalid;
    return saveBatch(caller, { id: batch?.id, course }, details) ?? {};
  },

  addSlot(caller, { weekday, subject, teacher, batch, starts, ends }) {
    if (subject.class !== batch.class || (ends && ends <= starts)) return invalid;
    const slot = { weekday: Number(weekday), subject: subject.id, teacher: teacher.id, starts, ends: ends ?? '' };
    if (hasSlot(batch, slot)) return duplicate;
    const id = addSlot(batch, slot);
    refreshGroups(caller, teacher.id);
    return { id };
  },
  deleteSlot(caller, { slot }) {
    removeSlot(slot);
    refreshGroups(caller, slot.teacher);
    return {};
  },
});
