/**
 * The calls of the website's editor, which shows a tick at each section that is filled in. Every call that changes
 * something returns these ticks anew. A picture is sent as a list of one file. `$status`, `$picture` and `$file` are
 * always sent as null.
 *
 * A record's `id` is what other subjects call its `key`: the id that the server has signed. Its `number` counts the
 * records of its section.
 *
 * In the replies, `title=title` is a column that travels as "title". A plain `title` would travel as "data1".
 */
import { joiner, readStoredList } from '../attachments.ts';
import { websiteEditors as editors } from '../rights.ts';
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

/** The ticks travel as a text, which `readTicks` reads. */
const newTicks = { ticks: as<string>('stat') };
/** The caller's branch, type of institute and key, which most calls send. */
const caller = '$bid $otype $eovid';
/** The names of the changed fields, and their former texts, so that a colleague's newer text isn't overwritten. */
const changes = 'changed? seen[]';
/** Which of the two messages of "Why Us" a call is about. */
const message = 'section:message1-1|message2-2';

/**
 * What calls that replace or delete files send as `seen`: the id of the file that the person has on the screen, or
 * "none". So nobody deletes what a colleague has uploaded since. `files` is a stored list. New pictures of an album are
 * added at its end, so the last one counts.
 */
export const seenFile = (files: string | null | undefined) => readStoredList(files).at(-1)?.id ?? 'none';

interface Headings {
  heading: string;
  subHeading: string;
}
/** Both headings of the slider travel in one text. */
export const joinHeadings = ({ heading, subHeading }: Headings) => heading + joiner + subHeading;
export function readHeadings(text: string | null): Headings {
  const [heading = '', subHeading = ''] = text?.split(joiner) ?? [];
  return { heading, subHeading };
}
/** The designs to choose from travel in one text, "Meadow,Harbour". Once a design is chosen, null is sent instead. */
export const joinDesigns = (designs: readonly string[]) => designs.join();
export const readDesigns = (choice: string | null) => choice?.split(',') ?? [];

/** A picture of an album: its file as a stored list, and the key for `deletePicture`. */
export interface AlbumPicture {
  files: string;
  key: string;
}
/** The pictures travel as a list within the album's row, where a method table can't rename the fields. */
interface AlbumRow {
  list: { name: string; xi: string }[];
}
export const toAlbumRow = (pictures: readonly AlbumPicture[]): AlbumRow => ({
  list: pictures.map(({ files, key }) => ({ name: files, xi: key })),
});
export const picturesIn = ({ list }: AlbumRow): AlbumPicture[] =>
  list.map(({ name, xi }) => ({ files: name, key: xi }));

export const websiteService = service(
  'dwrWebAdmService',
  {
    ticks: reads('getStat', editors, caller, newTicks),

    /** `readHeadings` reads the headings. The pictures `f1` to `f6` are the slides "s1" to "s6". */
    slider: reads('getSlider', editors, caller, {
      headings: as<string | null>('tmpDta'),
      pictures: 'feat: f1=f1? f2=f2? f3=f3? f4=f4? f5=f5? f6=f6?',
    }),
    /** `slot` is "s1" to "s6". An empty `picture` deletes the slide. */
    saveSlide: sets('setSlider', editors, `picture slot ${caller} $status seen?`, newTicks),
    about: reads('getAbout', editors, caller, {
      texts: 'about: about=about? aim=aim? mission=mission? vision=vision?',
    }),
    /** One of the four texts about the institute, or the headings of the slider as `joinHeadings` writes them. */
    saveText: sets(
      'setAbout',
      editors,
      `text section:about-A|aim-I|mission-M|vision-V|slider-SH ${caller} $status ${changes}`,
      newTicks,
    ),

    /** Both messages of "Why Us". */
    messages: reads('getWhy', editors, caller, { messages: 'why: title=title? content=content? files=img?' }),
    saveMessage: sets('setWhy', editors, `title content $picture ${message} ${caller} $status ${changes}`, newTicks),
    saveMessagePicture: sets('setWhyImg', editors, `picture ${message} ${caller} $status seen?`, newTicks),

    /** Every website begins with the programmes 1 to 3, which can't be deleted. */
    programmes: reads('getProg', editors, caller, {
      programmes: 'prog: title=title content=content? age=age? number#=flg files=img? id=xi',
    }),
    addProgramme: adds('addProg', editors, caller, newTicks),
    saveProgramme: sets('setProg', editors, `title content age number ${caller} $status ${changes}`, newTicks),
    saveProgrammePicture: sets('setPrgImg', editors, `picture programme:websiteProgramme ${caller} seen?`, newTicks),
    /** For the calls that delete a record, `seen` has the texts of its form as the person saw them. */
    deleteProgramme: takesBack('delProg', editors, 'programme:websiteProgramme $bid $otype seen[]', newTicks),

    features: reads('getFeat', editors, caller, {
      features: 'feat: f1=f1? f2=f2? f3=f3? f4=f4? f5=f5? f6=f6? f7=f7? f8=f8? f9=f9? f10=f10?',
    }),
    /** `slot` is "f1" to "f10", or empty for a new feature. An empty `text` deletes it. `seen` is its former text. */
    saveFeature: sets('setFeat', editors, `text slot ${caller} $status seen?`, {
      ...newTicks,
      slot: as<string>('xl'),
    }),

    admission: reads('getAdm', editors, caller, { admission: 'adm: content=content? requirements=req? files=file?' }),
    saveAdmission: sets('setAdm', editors, `content requirements $file ${caller} $status ${changes}`, newTicks),
    saveAdmissionFile: sets('setAdmFile', editors, `file ${caller} seen?`, newTicks),

    contact: reads('getContact', editors, caller, {
      contact: 'phone=phone mail=email other=cemail? days=opnDys line1=add1 line2=add2',
    }),
    /** `other` is a second mail address. An empty one leaves the stored address as it is. */
    saveContact: sets(
      'setContact',
      editors,
      `phone mail other days line1 line2 ${caller} $status ${changes}`,
      newTicks,
    ),
    socialPages: reads('getSocial', editors, caller, { pages: 'feat: twitter=f1 linkedin=f2 youtube=f3 facebook=f4' }),
    saveSocialPages: sets(
      'updSocial',
      editors,
      `twitter linkedin youtube facebook ${caller} $status ${changes}`,
      newTicks,
    ),

    /** `files` has the first picture of an album, and `seen` is for `deleteAlbum`. */
    albums: reads('selGal', editors, caller, {
      albums: 'gallery: number=galId name=name files=thumbs? id=xg seen=last',
    }),
    addAlbum: adds('addGal', editors, `name ${caller} $status`, {
      ...newTicks,
      number: as<number>('lastInsertId'),
      id: as<string>('xl'),
    }),
    renameAlbum: sets('updGal', editors, 'name album:websiteAlbum', newTicks),
    deleteAlbum: takesBack('delGal', editors, 'album:websiteAlbum seen?', newTicks),
    /** The reply has one album. `picturesIn` reads its pictures. */
    pictures: reads('selImg', editors, 'album:websiteAlbum', { albums: as<AlbumRow[]>('gallery') }),
    addPictures: adds('addImg', editors, 'album:websiteAlbum pictures[]', newTicks),
    deletePicture: takesBack('delImg', editors, 'picture:websitePicture', newTicks),

    /** `readDesigns` reads the choice. */
    design: reads('getDesign', editors, caller, {
      design: as<string>('themeCd'),
      choice: as<string | null>('isLocked'),
    }),
    chooseDesign: sets('updateDesign', editors, `design $status ${caller}`, newTicks),

    /** The texts about the franchise are called details. */
    franchise: reads('selFran', editors, caller, {
      details: 'vdoList: number heading content? id=xd',
      picture: as<string | null>('xl'),
    }),
    addDetail: adds('addFran', editors, `heading content ${caller} $status`, {
      ...newTicks,
      number: as<number>('lastInsertId'),
      id: as<string>('xl'),
    }),
    changeDetail: sets('updFran', editors, `detail:websiteDetail heading content ${changes}`, newTicks),
    deleteDetail: takesBack('delFran', editors, 'detail:websiteDetail seen[]', newTicks),
    saveFranchisePicture: sets('setFranImg', editors, `picture ${caller} seen?`, newTicks),

    branches: reads('selBranch', editors, caller, {
      branches: 'vdoList: _ name line1 line2? days phone mail map? id=xd',
    }),
    addBranch: adds('addBranch', editors, `name phone mail days line1 line2 map ${caller} $status`, {
      ...newTicks,
      number: as<number>('lastInsertId'),
      id: as<string>('xl'),
    }),
    changeBranch: sets(
      'updBranch',
      editors,
      `branch:websiteBranch name phone mail days line1 line2 map ${changes}`,
      newTicks,
    ),
    deleteBranch: takesBack('delBranch', editors, 'branch:websiteBranch seen[]', newTicks),
  },
  { context: 'Website' },
);
