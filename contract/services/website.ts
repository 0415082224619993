/**
 * The institute's website, as its office fills it in. A picture travels as a list of one file. Every change answers the
 * ticks as they are then.
 */
import { joiner } from '../attachments.ts';
import { websiteEditors as editors } from '../rights.ts';
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

/** `readTicks` reads them. */
const done = { ticks: as<string>('stat') };
const context = '$bid $otype $eovid';
/** The fields that were changed, and what stood there: a newer text is not written over. */
const written = 'changed? seen[]';
/** The two texts of "Why Us". */
const message = 'section:message1-1|message2-2';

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
/** So do the designs that can be chosen; there are none once one is. */
export const joinDesigns = (designs: readonly string[]) => designs.join();
export const readDesigns = (choice: string | null) => choice?.split(',') ?? [];

export const websiteService = service(
  'dwrWebAdmService',
  {
    ticks: reads('getStat', editors, context, done),

    /** `readHeadings` reads the headings. */
    slider: reads('getSlider', editors, context, {
      headings: as<string | null>('tmpDta'),
      pictures: 'feat: f1=f1? f2=f2? f3=f3? f4=f4? f5=f5? f6=f6?',
    }),
    /** No picture empties the slot, "s1" to "s6". */
    saveSlide: sets('setSlider', editors, `picture slot ${context} $status`, done),
    about: reads('getAbout', editors, context, {
      texts: 'about: about=about? aim=aim? mission=mission? vision=vision?',
    }),
    /** One of the four texts about the institute, or the headings of the slider as `joinHeadings` writes them. */
    saveText: sets(
      'setAbout',
      editors,
      `text section:about-A|aim-I|mission-M|vision-V|slider-SH ${context} $status ${written}`,
      done,
    ),

    reasons: reads('getWhy', editors, context, { reasons: 'why: title=title? content=content? files=img?' }),
    saveReason: sets('setWhy', editors, `title content $picture ${message} ${context} $status ${written}`, done),
    saveReasonPicture: sets('setWhyImg', editors, `picture ${message} ${context} $status`, done),

    /** Programmes of the slots "1" to "3" are always there. */
    programmes: reads('getProg', editors, context, {
      programmes: 'prog: title=title content=content? age=age? number#=flg files=img? id=xi',
    }),
    addProgramme: adds('addProg', editors, context, done),
    saveProgramme: sets('setProg', editors, `title content age number ${context} $status ${written}`, done),
    saveProgrammePicture: sets('setPrgImg', editors, `picture programme:websiteProgramme ${context}`, done),
    deleteProgramme: takesBack('delProg', editors, 'programme:websiteProgramme $bid $otype', done),

    features: reads('getFeat', editors, context, {
      features: 'feat: f1=f1? f2=f2? f3=f3? f4=f4? f5=f5? f6=f6? f7=f7? f8=f8? f9=f9? f10=f10?',
    }),
    /** `slot`: "f1" to "f10", or nothing for the first free one. No text empties it. `seen`: what stood there. */
    saveFeature: sets('setFeat', editors, `text slot ${context} $status seen?`, { ...done, slot: as<string>('xl') }),

    admission: reads('getAdm', editors, context, { admission: 'adm: content=content? requirements=req? files=file?' }),
    saveAdmission: sets('setAdm', editors, `content requirements $file ${context} $status ${written}`, done),
    saveAdmissionFile: sets('setAdmFile', editors, `file ${context}`, done),

    contact: reads('getContact', editors, context, {
      contact: 'phone=phone mail=email other=cemail? days=opnDys line1=add1 line2=add2',
    }),
    /** `other`: another address for mail, which stays as it is when it is left out. */
    saveContact: sets('setContact', editors, `phone mail other days line1 line2 ${context} $status ${written}`, done),
    socialPages: reads('getSocial', editors, context, { pages: 'feat: twitter=f1 linkedin=f2 youtube=f3 facebook=f4' }),
    saveSocialPages: sets(
      'updSocial',
      editors,
      `twitter linkedin youtube facebook ${context} $status ${written}`,
      done,
    ),

    albums: reads('selGal', editors, context, { albums: 'gallery: number=galId name=name files=thumbs? id=xg' }),
    addAlbum: adds('addGal', editors, `name ${context} $status`, {
      ...done,
      number: as<number>('lastInsertId'),
      id: as<string>('xl'),
    }),
    renameAlbum: sets('updGal', editors, 'name album:websiteAlbum', done),
    deleteAlbum: takesBack('delGal', editors, 'album:websiteAlbum', done),
    /** `name` lists the one file of a picture, `xi` names the picture in `deletePicture`. */
    pictures: reads('selImg', editors, 'album:websiteAlbum', {
      albums: as<{ list: { name: string; xi: string }[] }[]>('gallery'),
    }),
    addPictures: adds('addImg', editors, 'album:websiteAlbum pictures[]', done),
    deletePicture: takesBack('delImg', editors, 'picture:websitePicture', done),

    /** `readDesigns` reads the choice. */
    design: reads('getDesign', editors, context, {
      design: as<string>('themeCd'),
      choice: as<string | null>('isLocked'),
    }),
    chooseDesign: sets('updateDesign', editors, `design $status ${context}`, done),

    franchise: reads('selFran', editors, context, {
      details: 'vdoList: number heading content? id=xd',
      picture: as<string | null>('xl'),
    }),
    addDetail: adds('addFran', editors, `heading content ${context} $status`, {
      ...done,
      number: as<number>('lastInsertId'),
      id: as<string>('xl'),
    }),
    changeDetail: sets('updFran', editors, `detail:websiteDetail heading content ${written}`, done),
    deleteDetail: takesBack('delFran', editors, 'detail:websiteDetail', done),
    saveFranchisePicture: sets('setFranImg', editors, `picture ${context}`, done),

    branches: reads('selBranch', editors, context, {
      branches: 'vdoList: _ name line1 line2? days phone mail map? id=xd',
    }),
    addBranch: adds('addBranch', editors, `name phone mail days line1 line2 map ${context} $status`, {
      ...done,
      number: as<number>('lastInsertId'),
      id: as<string>('xl'),
    }),
    changeBranch: sets(
      'updBranch',
      editors,
      `branch:websiteBranch name phone mail days line1 line2 map ${written}`,
      done,
    ),
    deleteBranch: takesBack('delBranch', editors, 'branch:websiteBranch', done),
  },
  'Website',
);
