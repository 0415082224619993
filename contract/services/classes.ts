/** The classes of an academic session, their sections in each branch, and their subjects. */
import { latinDigits } from '../digits.ts';
import { orgTypes } from '../records.ts';
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

/** The standard classes, one of which is chosen for each class of a school. The numbers are stored. */
export const standardClasses = [
  [1, 'Less than 1'],
  [2, 'Class 1'],
  [3, 'Class 2'],
  [4, 'Class 3'],
  [5, 'Class 4'],
  [6, 'Class 5'],
  [7, 'Class 6'],
  [8, 'Class 7'],
  [9, 'Class 8'],
  [10, 'Class 9'],
  [11, 'Class 10'],
  [12, 'Class 11 - Science'],
  [13, 'Class 11 - Commerce'],
  [14, 'Class 11 - Arts'],
  [15, 'Class 12 - Science'],
  [16, 'Class 12 - Commerce'],
  [17, 'Class 12 - Arts'],
  [18, 'Class 11'],
  [19, 'Class 12'],
] as const;

const numerals = ['I', 'II', 'III', 'IV', 'V', 'VI', 'VII', 'VIII', 'IX', 'X', 'XI', 'XII'];
const numberWords = 'one two three four five six seven eight nine ten eleven twelve'.split(' ');
const ordinalWords = 'first second third fourth fifth sixth seventh eighth ninth tenth eleventh twelfth'.split(' ');
/** Reads "7", "VII", "VIIth", "seven" and "seventh" as 7, and any other word as 0. */
const numberFrom = (word: string) =>
  Number(word) ||
  numerals.indexOf(word.toUpperCase().replace(/(ST|ND|RD|TH)$/, '')) + 1 ||
  numberWords.indexOf(word.toLowerCase()) + 1 ||
  ordinalWords.indexOf(word.toLowerCase()) + 1;
/** The number of "Less than 1" in `standardClasses`. */
const belowClassOne = 1;
/** The names of classes below Class 1. Their numbers, as in "KG1" or "PP2", don't stand for a standard class. */
const namesBelowClassOne = /k\.?g(?![a-z])|nursery|play|prep|pre.?primary|\bpp\W?\d|vatika|montessori/i;
/**
 * The standard class that a name stands for: "VII", "7th", "कक्षा ७" and "Seventh" are "Class 7". Undefined for
 * "Lotus".
 */
export function standardClassIn(name: string): number | undefined {
  if (namesBelowClassOne.test(name)) return belowClassOne;
  const parts = latinDigits(name).match(/[a-z]+|\d+/gi) ?? [];
  const number = parts.map(numberFrom).find(value => value >= 1 && value <= 12);
  const stream = ['Science', 'Commerce', 'Arts'].find(one => name.toLowerCase().includes(one.toLowerCase()));
  const idOf = (label: string) => standardClasses.find(([, standard]) => standard === label)?.[0];
  // Without a number or stream, the label contains "undefined" and is no standard class.
  return idOf(`Class ${number} - ${stream}`) ?? idOf(`Class ${number}`);
}
/** The standard class that is proposed for a new class of this name. */
export const standardClassOf = (name: string) => standardClassIn(name) ?? belowClassOne;

/** Sent in place of a class's id to ask for the enquiries about all classes. */
export const allClasses = '0';

const added = { id: as<number>('lastInsertId') };
export const classService = service('dwrCoachingOVService', {
  /** With the list `withEnquiries`, each class also has the number of its open enquiries. */
  classes: reads(
    'getCourseLstS',
    ['setUp', 'enquiries', 'addEnquiry'],
    '$bid $hbid $otype list:names-2|withEnquiries-3 $session',
    { classes: 'schRes: id name session? enquiries#?' },
  ),
  /**
   * The sections, subjects and chat groups of a class. There is a group for each section, or one for a class without
   * sections, and `key` identifies it.
   */
  overview: reads('getClassDtls', 'setUp', 'schoolClass:class $bid $otype', {
    groups: 'schRes: key name teachers',
    sections: 'secLst: id name',
    subjects: 'subLst: id name',
  }),
  /** `level` is the number of a class in `standardClasses`. */
  addClass: adds('createClass', 'setUp', 'name:words50 level# $session $otype', added),
  renameClass: sets('updateClass', 'setUp', 'name:words50 schoolClass:class $bid $oid $otype'),
  deleteClass: takesBack('deleteClass', 'setUp', 'schoolClass:class $otype'),
  addSection: adds('createSection', 'setUp', 'name:words50 schoolClass:class $bid $oid $otype', added),
  renameSection: sets('updateSection', 'setUp', 'name:words50 section:section $bid $oid $otype'),
  deleteSection: takesBack('deleteSection', 'setUp', 'section:section $otype'),
  subjects: reads('getSubLst', 'setUp', 'schoolClass:class $bid $otype', { subjects: 'subLst: id name' }),
  addSubject: adds('createSubject', 'setUp', 'name:words50 schoolClass:class $otype', added),
  renameSubject: sets('updateSubject', 'setUp', 'name:words50 subject:subject $otype'),
  deleteSubject: takesBack('deleteSubject', 'setUp', 'subject:subject $otype'),
});
/** For schools alone: in a coaching institute the same method name reads batches, which have more columns. */
export const sectionService = service(
  'dwrCoachingOVService',
  { sections: reads('getBatchLst', 'setUp', 'schoolClass:class $bid $otype', { sections: 'schRes: id name' }) },
  { onlyFor: orgTypes.school },
);
