/** The office's side of the institute's website: what it writes is checked by the rules of its forms. */
import { joiner, readList, toEntry } from '../../contract/attachments.ts';
import { websiteService } from '../../contract/services/website.ts';
import { designs, type Form, forms, mostFeatures, mostSlides } from '../../contract/website.ts';
import type { Caller } from '../domain/accounts.ts';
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
import { invalid, notAllowed, serve } from '../remoting.ts';

const ticks = ({ branch }: Pick<Caller, 'branch'>) => ({ stat: ticksOf(branch) });

/** Texts are kept by the names that replies and forms have for them. */
const row = <Row>(texts: Texts) => texts as Row;
const rows = <Row>({ branch }: Caller, section: string) =>
  partsOf(branch, section).map(part => row<Row>({ ...part.texts, id: keyOf(part), number: String(part.number) }));
/** As "f1", "f2" and so on, each with one text. */
const slots = <Row>({ branch }: Caller, section: string, text: string) => [
  row<Row>(Object.fromEntries(partsOf(branch, section).map(({ number, texts }) => [`f${number}`, texts[text]]))),
];
const slotOf = (name: string, most: number) => {
  const number = Number(/^[sf](\d+)$/.exec(name)?.[1]);
  return number >= 1 && number <= most ? number : undefined;
};

const fits = (form: Form, texts: Texts) =>
  forms[form].every(({ name, rule }) => {
    const [least = 0, most = 0] = rule.split('_').slice(3).map(Number);
    const text = texts[name] ?? '';
    return text.trim().length >= least && text.length <= most;
  });
function save(place: Place, texts: Texts) {
  if (!fits(place.section as Form, texts)) return invalid;
  savePart(place, texts);
  return ticks(place);
}
const saveOnly = ({ branch }: Caller, section: Form, texts: Texts) => save({ branch, section, number: 1 }, texts);
function add({ branch }: Caller, form: Form, texts: Texts) {
  if (!fits(form, texts)) return invalid;
  const place = addPart(branch, form, texts);
  return { ...ticks(place), lastInsertId: place.number, xl: keyOf(place) };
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
const full = { errorCode: 2000, freason: `Maximum of ${mostFeatures} features is allowed` };
const chosen = { errorCode: 2000, freason: 'The design has been chosen already.' };

serve(websiteService, {
  getStat: ticks,

  getSlider(caller) {
    const { heading, subHeading } = partOf(caller.branch, 'slider');
    return { tmpDta: heading ? heading + joiner + subHeading : null, feat: slots(caller, 'slide', 'files') };
  },
  setSlider(caller, { picture, slot }) {
    const number = slotOf(slot, mostSlides);
    return number ? putPicture(caller, { section: 'slide', number }, picture) : invalid;
  },
  getAbout: ({ branch }) => ({
    about: [row(Object.fromEntries(Array.from(abouts.values(), name => [name, partOf(branch, name).text])))],
  }),
  setAbout(caller, { text, section }) {
    const [heading, subHeading] = text.split(joiner);
    if (section === 'SH') return saveOnly(caller, 'slider', { heading, subHeading });
    const about = abouts.get(section);
    return about ? saveOnly(caller, about, { text }) : invalid;
  },

  getWhy: ({ branch }) => ({ why: [row(partOf(branch, 'message1')), row(partOf(branch, 'message2'))] }),
  setWhy: (caller, { item, ...texts }) => (isMessage(item) ? saveOnly(caller, `message${item}`, texts) : invalid),
  setWhyImg: (caller, { picture, item }) =>
    isMessage(item) ? putPicture(caller, { section: `message${item}`, number: 1 }, picture) : invalid,

  getProg: caller => ({ prog: rows(caller, 'programme') }),
  addProg(caller) {
    addPart(caller.branch, 'programme', { title: 'New Program' });
    return ticks(caller);
  },
  setProg({ branch }, { number, ...texts }) {
    const programme = partsOf(branch, 'programme').find(one => one.number === Number(number));
    return programme ? save(programme, texts) : notAllowed;
  },
  setPrgImg: (caller, { picture, id: programme }) => putPicture(caller, programme, picture),
  delProg: (_, { id: programme }) => (isLasting(programme) ? notAllowed : erase(programme)),

  getFeat: caller => ({ feat: slots(caller, 'feature', 'text') }),
  setFeat({ branch }, { text, slot }) {
    const taken = partsOf(branch, 'feature').map(({ number }) => number);
    const free = Array.from({ length: mostFeatures }, (_, at) => at + 1).find(number => !taken.includes(number));
    if (!slot && !free) return full;
    const number = slot ? slotOf(slot, mostFeatures) : free;
    if (!number) return invalid;
    const feature = { branch, section: 'feature', number };
    return { ...(text ? save(feature, { text }) : erase(feature)), xl: `f${number}` };
  },

  getAdm: caller => ({ adm: rows(caller, 'admission') }),
  setAdm: (caller, texts) => saveOnly(caller, 'admission', texts),
  setAdmFile(caller, { file }) {
    const files = filesFor(caller, [file], /./);
    if (!files) return invalid;
    nameFiles(files);
    replaceFiles({ branch: caller.branch, section: 'admission', number: 1 }, files);
    return ticks(caller);
  },

  getContact: caller => ({ contact: rows(caller, 'contact') }),
  setContact: (caller, { other, ...texts }) =>
    saveOnly(caller, 'contact', other.trim() ? { ...texts, other: other.slice(0, 100) } : texts),
  getSocial: caller => ({ feat: rows(caller, 'social') }),
  updSocial: (caller, texts) => saveOnly(caller, 'social', texts),

  selGal: caller => ({
    gallery: rows<{ files?: string }>(caller, 'album').map(({ files, ...album }) =>
      row({ ...album, files: readList(files).slice(0, 1).map(toEntry)[0] }),
    ),
  }),
  addGal: (caller, texts) => add(caller, 'album', texts),
  updGal: (_, { id: album, ...texts }) => save(album, texts),
  delGal: (_, { id: album }) => erase(album),
  selImg: (_, { id: album }) => ({
    gallery: [
      {
        list: readList(album.texts.files).map(file => ({
          name: toEntry(file),
          xi: pictureKey({ album, file: file.id }),
        })),
      },
    ],
  }),
  addImg(caller, { id: album, pictures }) {
    const files = filesFor(caller, pictures);
    if (!files) return invalid;
    savePart(album, { files: (album.texts.files ?? '') + files });
    return ticks(caller);
  },
  delImg(caller, { id: picture }) {
    removePicture(picture);
    return ticks(caller);
  },

  getDesign({ branch }) {
    const { name } = partOf(branch, 'design');
    return { themeCd: name ?? '', isLocked: name ? null : designs.join() };
  },
  updateDesign({ branch }, { design }) {
    if (partOf(branch, 'design').name) return chosen;
    if (!(designs as readonly string[]).includes(design)) return invalid;
    savePart({ branch, section: 'design', number: 1 }, { name: design });
    return ticks({ branch });
  },

  selFran: caller => ({ vdoList: rows(caller, 'detail'), xl: partOf(caller.branch, 'franchise').files ?? null }),
  addFran: (caller, texts) => add(caller, 'detail', texts),
  updFran: (_, { id: detail, ...texts }) => save(detail, texts),
  delFran: (_, { id: detail }) => erase(detail),
  setFranImg: (caller, { picture }) => putPicture(caller, { section: 'franchise', number: 1 }, picture),

  selBranch: caller => ({ vdoList: rows(caller, 'branch') }),
  addBranch: (caller, texts) => add(caller, 'branch', texts),
  updBranch: (_, { id: branch, ...texts }) => save(branch, texts),
  delBranch: (_, { id: branch }) => erase(branch),
});
