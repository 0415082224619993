/** The office's side of the institute's website: what it writes is checked by the rules of its forms. */
import { webAddress } from '../../contract/addresses.ts';
import { joiner, readList, toEntry, toList } from '../../contract/attachments.ts';
import { websiteService } from '../../contract/services/website.ts';
import { designs, type Form, forms, mostFeatures, mostSlides } from '../../contract/website.ts';
import type { Caller } from '../domain/accounts.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { rulesOf } from '../domain/rules.ts';
import {
  addPart,
  erasePart,
  filesFor,
  isLasting,
  keyOf,
  nameFiles,
  type Place,
  partOf,
  partsOf,
  pictureKey,
  removePicture,
  replaceFiles,
  savePart,
  type Texts,
  ticksOf,
} from '../domain/website.ts';
import { serve } from '../remoting.ts';

const ticks = ({ branch }: Pick<Caller, 'branch'>) => ({ ticks: ticksOf(branch) });

/** Texts are kept by the names that replies and forms have for them. */
const row = <Row>(texts: object) => texts as Row;
const rows = <Row>({ branch }: Caller, section: string) =>
  partsOf(branch, section).map(part => row<Row>({ ...part.texts, id: keyOf(part), number: part.number }));
/** As "f1", "f2" and so on, each with one text. */
const slots = <Row>({ branch }: Caller, section: string, text: string) => [
  row<Row>(Object.fromEntries(partsOf(branch, section).map(({ number, texts }) => [`f${number}`, texts[text]]))),
];
const slotOf = (name: string, most: number) => {
  const number = Number(/^[sf](\d+)$/.exec(name)?.[1]);
  return number >= 1 && number <= most ? number : undefined;
};

const trimmed = (texts: Texts): Record<string, string> =>
  Object.fromEntries(Object.entries(texts).map(([name, text = '']) => [name, text.trim()]));
/** An address that is none would not be shown; those that were kept before are told once somebody changes them. */
const fits = (form: Form, texts: Texts, changed = '') =>
  forms[form].every(({ name, rule: { of, least, most = 0 } }) => {
    const text = texts[name] ?? '';
    const isNew = !changed || changed.split(',').includes(name);
    if (of === 'webPage' && text && isNew && !webAddress(text)) return false;
    return text.length >= least && text.length <= most;
  });
const outdated = refuse('Somebody else has changed this meanwhile. Read the new text, then save again.');
/** What a page sends of a form: its texts, which of them the person changed, and what stood there. */
type Written = Texts & { changed?: string };
function save(place: Place, { changed = '', ...entered }: Written, seen: readonly string[] = []) {
  const texts = trimmed(entered);
  if (!fits(place.section as Form, texts, changed)) return invalid;
  const { branch, section, number } = place;
  const stored = { ...texts, ...(partOf(branch, section, number) as typeof texts) };
  const merged = withSeenChanges(stored, texts, changed, seen);
  if (!merged) return outdated;
  savePart(place, merged);
  return ticks(place);
}
const saveOnly = ({ branch }: Caller, section: Form, texts: Written, seen?: readonly string[]) =>
  save({ branch, section, number: 1 }, texts, seen);
function add({ branch }: Caller, form: Form, entered: Texts) {
  const texts = trimmed(entered);
  if (!fits(form, texts)) return invalid;
  const place = addPart(branch, form, texts);
  return { ...ticks(place), number: place.number, id: keyOf(place) };
}
function erase(place: Place) {
  erasePart(place);
  return ticks(place);
}
function putPicture(caller: Caller, { section, number }: Omit<Place, 'branch'>, picture: string) {
  const files = filesFor(caller, [picture]);
  if (files === undefined) return invalid;
  replaceFiles({ branch: caller.branch, section, number }, files);
  return ticks(caller);
}

const isMessage = (item: string): item is '1' | '2' => ['1', '2'].includes(item);
const abouts = new Map<string, Form>(Object.entries({ A: 'about', I: 'aim', M: 'mission', V: 'vision' }));
const notEnabled = refuse('This feature is not enabled for you');
const full = refuse(`Maximum of ${mostFeatures} features is allowed`);
const chosen = refuse('The design has been chosen already.');

serve(websiteService, {
  ticks: caller => (rulesOf(caller.organisation).website ? ticks(caller) : notEnabled),

  slider(caller) {
    const { heading, subHeading } = partOf(caller.branch, 'slider');
    return { headings: heading ? heading + joiner + subHeading : null, pictures: slots(caller, 'slide', 'files') };
  },
  saveSlide(caller, { picture, slot }) {
    const number = slotOf(slot, mostSlides);
    return number ? putPicture(caller, { section: 'slide', number }, picture) : invalid;
  },
  about: ({ branch }) => ({
    texts: [row(Object.fromEntries(Array.from(abouts.values(), name => [name, partOf(branch, name).text])))],
  }),
  saveText(caller, { text, section, seen, changed }) {
    const [heading, subHeading] = text.split(joiner);
    if (section === 'SH') return saveOnly(caller, 'slider', { heading, subHeading, changed }, seen);
    const about = abouts.get(section);
    return about ? saveOnly(caller, about, { text, changed }, seen) : invalid;
  },

  reasons: ({ branch }) => ({ reasons: [row(partOf(branch, 'message1')), row(partOf(branch, 'message2'))] }),
  saveReason: (caller, { item, seen, ...texts }) =>
    isMessage(item) ? saveOnly(caller, `message${item}`, texts, seen) : invalid,
  saveReasonPicture: (caller, { picture, item }) =>
    isMessage(item) ? putPicture(caller, { section: `message${item}`, number: 1 }, picture) : invalid,

  programmes: caller => ({ programmes: rows(caller, 'programme') }),
  addProgramme(caller) {
    addPart(caller.branch, 'programme', { title: 'New Program' });
    return ticks(caller);
  },
  saveProgramme({ branch }, { number, seen, ...texts }) {
    const programme = partsOf(branch, 'programme').find(one => one.number === Number(number));
    return programme ? save(programme, texts, seen) : notAllowed;
  },
  saveProgrammePicture: (caller, { picture, id: programme }) => putPicture(caller, programme, picture),
  deleteProgramme: (_, { id: programme }) => (isLasting(programme) ? notAllowed : erase(programme)),

  features: caller => ({ features: slots(caller, 'feature', 'text') }),
  saveFeature({ branch }, { text, slot, seen }) {
    const taken = partsOf(branch, 'feature').map(({ number }) => number);
    const free = Array.from({ length: mostFeatures }, (_, at) => at + 1).find(number => !taken.includes(number));
    if (!slot && !free) return full;
    const number = slot ? slotOf(slot, mostFeatures) : free;
    if (!number) return invalid;
    const feature = { branch, section: 'feature', number };
    if (seen && partOf(branch, 'feature', number).text !== seen) return outdated;
    return { ...(text ? save(feature, { text }) : erase(feature)), slot: `f${number}` };
  },

  admission: caller => ({ admission: rows(caller, 'admission') }),
  saveAdmission: (caller, { seen, ...texts }) => saveOnly(caller, 'admission', texts, seen),
  saveAdmissionFile(caller, { file }) {
    const files = filesFor(caller, [file], /./);
    if (files === undefined) return invalid;
    nameFiles(files);
    replaceFiles({ branch: caller.branch, section: 'admission', number: 1 }, files);
    return ticks(caller);
  },

  contact: caller => ({ contact: rows(caller, 'contact') }),
  saveContact: (caller, { other, seen, ...texts }) =>
    saveOnly(caller, 'contact', other.trim() ? { ...texts, other: other.slice(0, 100) } : texts, seen),
  socialPages: caller => ({ pages: rows(caller, 'social') }),
  saveSocialPages: (caller, { seen, ...texts }) => saveOnly(caller, 'social', texts, seen),

  albums: caller => ({
    albums: rows<{ files?: string }>(caller, 'album').map(({ files, ...album }) =>
      row({ ...album, files: readList(files).slice(0, 1).map(toEntry)[0] }),
    ),
  }),
  addAlbum: (caller, texts) => add(caller, 'album', texts),
  renameAlbum: (_, { id: album, ...texts }) => save(album, texts),
  deleteAlbum: (_, { id: album }) => erase(album),
  pictures: (_, { id: album }) => ({
    albums: [
      {
        list: readList(album.texts.files).map(file => ({
          name: toEntry(file),
          xi: pictureKey({ album, file: file.id }),
        })),
      },
    ],
  }),
  addPictures(caller, { id: album, pictures }) {
    const files = filesFor(caller, pictures);
    if (!files) return invalid;
    // Who saves them once more, after a reply was lost, sends some that are there.
    const before = readList(album.texts.files);
    const added = readList(files).filter(({ id }) => !before.some(one => one.id === id));
    savePart(album, { files: toList([...before, ...added]) });
    return ticks(caller);
  },
  deletePicture(caller, { id: picture }) {
    removePicture(picture);
    return ticks(caller);
  },

  design({ branch }) {
    const { name } = partOf(branch, 'design');
    return { design: name ?? '', choice: name ? null : designs.join() };
  },
  chooseDesign({ branch }, { design }) {
    if (partOf(branch, 'design').name) return chosen;
    if (!(designs as readonly string[]).includes(design)) return invalid;
    savePart({ branch, section: 'design', number: 1 }, { name: design });
    return ticks({ branch });
  },

  franchise: caller => ({ details: rows(caller, 'detail'), picture: partOf(caller.branch, 'franchise').files ?? null }),
  addDetail: (caller, texts) => add(caller, 'detail', texts),
  changeDetail: (_, { id: detail, seen, ...texts }) => save(detail, texts, seen),
  deleteDetail: (_, { id: detail }) => erase(detail),
  saveFranchisePicture: (caller, { picture }) => putPicture(caller, { section: 'franchise', number: 1 }, picture),

  branches: caller => ({ branches: rows(caller, 'branch') }),
  addBranch: (caller, texts) => add(caller, 'branch', texts),
  changeBranch: (_, { id: branch, seen, ...texts }) => save(branch, texts, seen),
  deleteBranch: (_, { id: branch }) => erase(branch),
});
