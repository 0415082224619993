/**
 * The calls of the website's editor. Texts are checked by the rules of the editor's own forms. `domain/website.ts`
 * explains the sections of a website and their parts.
 */
import { webAddress } from '../../contract/addresses.ts';
import { readStoredList, toFileText, toStoredList } from '../../contract/attachments.ts';
import {
  joinDesigns,
  joinHeadings,
  readHeadings,
  seenFile,
  toAlbumRow,
  websiteService,
} from '../../contract/services/website.ts';
import { designs, type FormName, forms, mostFeatures, mostSlides } from '../../contract/website.ts';
import type { Caller } from '../domain/accounts.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { invalid, notAllowed, notFound, refuse } from '../domain/refusals.ts';
import { rulesOf } from '../domain/rules.ts';
import {
  addPart,
  erasePart,
  filesFor,
  isPermanent,
  keyOfPart,
  nameFiles,
  type PartId,
  partsOf,
  pictureKey,
  removePicture,
  replaceFiles,
  savePart,
  type Texts,
  textsOf,
  ticksOf,
} from '../domain/website.ts';
import { serve } from '../remoting.ts';

/** The reply to every change: the ticks that the editor shows at the sections which are filled in. */
const ticksReply = ({ branch }: Pick<Caller, 'branch'>) => ({ ticks: ticksOf(branch) });

/** Texts are stored under the names that replies have for them, so they become a row without any change. */
const asRow = <Row>(texts: object) => texts as Row;
const rowsOf = <Row>({ branch }: Caller, section: string) =>
  partsOf(branch, section).map(part => asRow<Row>({ ...part.texts, id: keyOfPart(part), number: part.number }));
/** One text of every part in a section, as a single row: the columns "f1", "f2" and so on are the parts' numbers. */
const slotsOf = <Row>({ branch }: Caller, section: string, text: string) => [
  asRow<Row>(Object.fromEntries(partsOf(branch, section).map(({ number, texts }) => [`f${number}`, texts[text]]))),
];
/** The number of a slide, which calls name "s1", or of a feature, "f1". Undefined when it is above `most`. */
const numberOfSlot = (slot: string, most: number) => {
  const number = Number(/^[sf](\d+)$/.exec(slot)?.[1]);
  return number >= 1 && number <= most ? number : undefined;
};

const trimmed = (texts: Texts): Record<string, string> =>
  Object.fromEntries(Object.entries(texts).map(([name, text = '']) => [name, text.trim()]));
/**
 * Whether all texts fit the rules of a form. Only changed web addresses are checked: a wrong one that was stored before
 * must not keep the office from saving the other fields. If `changed` is empty, all fields count as changed.
 */
const keepsRules = (form: FormName, texts: Texts, changed = '') =>
  forms[form].every(({ name, rule }) => {
    const text = texts[name] ?? '';
    const isChanged = !changed || changed.split(',').includes(name);
    const hasWrongAddress = rule.format === 'webPage' && text && !webAddress(text);
    if (isChanged && hasWrongAddress) return false;
    return text.length >= rule.minLength && text.length <= (rule.maxLength ?? Number.POSITIVE_INFINITY);
  });
const textOutdated = refuse('Somebody else has changed this meanwhile. Read the new text, then save again.');
/** The texts of a form. `changed` has the names of those that the person changed, "phone,days". */
type Written = Texts & { changed?: string };
function save(part: PartId, { changed = '', ...entered }: Written, seen: readonly string[] = []) {
  const texts = trimmed(entered);
  if (!keepsRules(part.section as FormName, texts, changed)) return invalid;
  const { branch, section, number } = part;
  // A text that was never stored counts as equal to the new one, since no colleague can have changed it.
  const stored = { ...texts, ...(textsOf(branch, section, number) as typeof texts) };
  const merged = withSeenChanges(stored, texts, changed, seen);
  if (!merged) return textOutdated;
  savePart(part, merged);
  return ticksReply(part);
}
/** Saves a section that has a single part. */
const saveSection = ({ branch }: Caller, section: FormName, texts: Written, seen?: readonly string[]) =>
  save({ branch, section, number: 1 }, texts, seen);
/** Adds an album, a text about the franchise, or a branch. */
function addRecord({ branch }: Caller, form: FormName, entered: Texts) {
  const texts = trimmed(entered);
  if (!keepsRules(form, texts)) return invalid;
  const part = addPart(branch, form, texts);
  return { ...ticksReply(part), number: part.number, id: keyOfPart(part) };
}
function deletePart(part: PartId) {
  erasePart(part);
  return ticksReply(part);
}
const recordOutdated = refuse('Somebody else has changed this meanwhile. Look at it, then try again.');
/** Deletes a programme, a branch or a text about the franchise, unless a colleague has changed its texts since. */
function deleteRecord(part: PartId & { texts: Texts }, seen: readonly string[]) {
  // Earlier versions have stored texts with blanks at their ends.
  const stored = forms[part.section as FormName].map(({ name }) => part.texts[name]?.trim() ?? '');
  const isOutdated = seen.some((text, index) => text.trim() !== stored[index]);
  return isOutdated ? recordOutdated : deletePart(part);
}
/**
 * Replaces the one file of a part. An empty text removes it. `seen` says which file the caller has on the screen; earlier
 * versions of the app don't send it.
 */
function replaceFile({ branch, section, number }: PartId, files: string, seen: string) {
  const stored = seenFile(textsOf(branch, section, number).files);
  // A file that is sent again after a lost reply is stored already.
  if (seen && ![seen, seenFile(files)].includes(stored)) return recordOutdated;
  replaceFiles({ branch, section, number }, files);
  return ticksReply({ branch });
}
function replacePicture(caller: Caller, { section, number }: Omit<PartId, 'branch'>, picture: string, seen: string) {
  const files = filesFor(caller, [picture]);
  return files === undefined ? invalid : replaceFile({ branch: caller.branch, section, number }, files, seen);
}
/** The lowest number that no feature has yet, or undefined if there are as many features as allowed. */
function freeFeatureNumber(branch: number) {
  const usedNumbers = partsOf(branch, 'feature').map(({ number }) => number);
  const allNumbers = Array.from({ length: mostFeatures }, (_, index) => index + 1);
  return allNumbers.find(number => !usedNumbers.includes(number));
}

const notEnabled = refuse('This feature is not enabled for you');
const tooManyFeatures = refuse(`Maximum of ${mostFeatures} features is allowed`);
const designChosen = refuse('The design has been chosen already.');

serve(websiteService, {
  ticks: caller => (rulesOf(caller.organisation).website ? ticksReply(caller) : notEnabled),

  slider(caller) {
    const { heading, subHeading = '' } = textsOf(caller.branch, 'slider');
    return {
      headings: heading ? joinHeadings({ heading, subHeading }) : null,
      pictures: slotsOf(caller, 'slide', 'files'),
    };
  },
  saveSlide(caller, { picture, slot, seen }) {
    const number = numberOfSlot(slot, mostSlides);
    return number ? replacePicture(caller, { section: 'slide', number }, picture, seen) : invalid;
  },
  about({ branch }) {
    const textIn = (section: FormName) => textsOf(branch, section).text ?? null;
    return {
      texts: [{ about: textIn('about'), aim: textIn('aim'), mission: textIn('mission'), vision: textIn('vision') }],
    };
  },
  saveText(caller, { text, section, seen, changed }) {
    const texts = section === 'slider' ? readHeadings(text) : { text };
    return saveSection(caller, section, { ...texts, changed }, seen);
  },

  messages: ({ branch }) => ({ messages: [asRow(textsOf(branch, 'message1')), asRow(textsOf(branch, 'message2'))] }),
  saveMessage: (caller, { section, seen, ...texts }) => saveSection(caller, section, texts, seen),
  saveMessagePicture: (caller, { picture, section, seen }) =>
    replacePicture(caller, { section, number: 1 }, picture, seen),

  programmes: caller => ({ programmes: rowsOf(caller, 'programme') }),
  addProgramme(caller) {
    addPart(caller.branch, 'programme', { title: 'New Program' });
    return ticksReply(caller);
  },
  saveProgramme({ branch }, { number, seen, ...texts }) {
    const programme = partsOf(branch, 'programme').find(one => one.number === Number(number));
    return programme ? save(programme, texts, seen) : notFound;
  },
  saveProgrammePicture: (caller, { picture, programme, seen }) => replacePicture(caller, programme, picture, seen),
  deleteProgramme: (_, { programme, seen }) => (isPermanent(programme) ? notAllowed : deleteRecord(programme, seen)),

  features: caller => ({ features: slotsOf(caller, 'feature', 'text') }),
  saveFeature({ branch }, { text, slot, seen }) {
    // A new feature has no slot yet.
    const number = slot ? numberOfSlot(slot, mostFeatures) : freeFeatureNumber(branch);
    if (!number) return slot ? invalid : tooManyFeatures;
    const feature = { branch, section: 'feature', number };
    if (seen && textsOf(branch, 'feature', number).text !== seen) return textOutdated;
    // To delete a feature, the office empties its text.
    const reply = text ? save(feature, { text }) : deletePart(feature);
    return { ...reply, slot: `f${number}` };
  },

  admission: caller => ({ admission: rowsOf(caller, 'admission') }),
  saveAdmission: (caller, { seen, ...texts }) => saveSection(caller, 'admission', texts, seen),
  saveAdmissionFile(caller, { file, seen }) {
    // The admission form can be a file of any type. Visitors download it under the name that the office has typed.
    const files = filesFor(caller, [file], /./);
    if (files === undefined) return invalid;
    nameFiles(files);
    return replaceFile({ branch: caller.branch, section: 'admission', number: 1 }, files, seen);
  },

  contact: caller => ({ contact: rowsOf(caller, 'contact') }),
  saveContact(caller, { other, seen, ...texts }) {
    // `other`, the second mail address, has no field in the editor. An empty text leaves the stored address as it is.
    if (!other.trim()) return saveSection(caller, 'contact', texts, seen);
    return saveSection(caller, 'contact', { ...texts, other: other.slice(0, 100) }, seen);
  },
  socialPages: caller => ({ pages: rowsOf(caller, 'social') }),
  saveSocialPages: (caller, { seen, ...texts }) => saveSection(caller, 'social', texts, seen),

  /** The list of albums shows the first picture of each. */
  albums: caller => ({
    albums: rowsOf<{ files?: string }>(caller, 'album').map(({ files, ...album }) => {
      const [firstPicture] = readStoredList(files);
      return asRow({ ...album, files: firstPicture && toFileText(firstPicture), seen: seenFile(files) });
    }),
  }),
  addAlbum: (caller, texts) => addRecord(caller, 'album', texts),
  renameAlbum: (_, { album, ...texts }) => save(album, texts),
  deleteAlbum: (_, { album, seen }) =>
    seen && seen !== seenFile(album.texts.files) ? recordOutdated : deletePart(album),
  pictures(_, { album }) {
    const pictures = readStoredList(album.texts.files).map(file => ({
      files: toFileText(file),
      key: pictureKey({ album, file: file.id }),
    }));
    return { albums: [toAlbumRow(pictures)] };
  },
  addPictures(caller, { album, pictures }) {
    const files = filesFor(caller, pictures);
    if (!files) return invalid;
    // A retry after a lost reply sends pictures that the album has already.
    const stored = readStoredList(album.texts.files);
    const added = readStoredList(files).filter(({ id }) => !stored.some(one => one.id === id));
    savePart(album, { files: toStoredList([...stored, ...added]) });
    return ticksReply(caller);
  },
  deletePicture(caller, { picture }) {
    removePicture(picture);
    return ticksReply(caller);
  },

  design({ branch }) {
    const { name } = textsOf(branch, 'design');
    return { design: name ?? '', choice: name ? null : joinDesigns(designs) };
  },
  chooseDesign({ branch }, { design }) {
    if (textsOf(branch, 'design').name) return designChosen;
    if (!(designs as readonly string[]).includes(design)) return invalid;
    savePart({ branch, section: 'design', number: 1 }, { name: design });
    return ticksReply({ branch });
  },

  franchise: caller => ({
    details: rowsOf(caller, 'detail'),
    picture: textsOf(caller.branch, 'franchise').files ?? null,
  }),
  addDetail: (caller, texts) => addRecord(caller, 'detail', texts),
  changeDetail: (_, { detail, seen, ...texts }) => save(detail, texts, seen),
  deleteDetail: (_, { detail, seen }) => deleteRecord(detail, seen),
  saveFranchisePicture: (caller, { picture, seen }) =>
    replacePicture(caller, { section: 'franchise', number: 1 }, picture, seen),

  branches: caller => ({ branches: rowsOf(caller, 'branch') }),
  addBranch: (caller, texts) => addRecord(caller, 'branch', texts),
  changeBranch: (_, { branch, seen, ...texts }) => save(branch, texts, seen),
  deleteBranch: (_, { branch, seen }) => deleteRecord(branch, seen),
});
