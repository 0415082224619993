/**
 * The institute's website, as its office fills it in. A picture travels as a list of one file. Every change answers the
 * ticks as they are then.
 */
import { websiteEditors as editors } from '../rights.ts';
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

/** `readTicks` reads them. */
const done = { ticks: as<string>('stat') };
const of = '$bid $otype $eovid';
/** The fields that were changed, and what stood there: a newer text is not written over. */
const written = 'changed? seen[]';

export const websiteService = service(
  'dwrWebAdmService',
  {
    ticks: reads('getStat', editors, of, done),

    /** `headings`: heading and sub heading, joined. */
    slider: reads('getSlider', editors, of, {
      headings: as<string | null>('tmpDta'),
      pictures: 'feat: f1=f1? f2=f2? f3=f3? f4=f4? f5=f5? f6=f6?',
    }),
    /** No picture empties the slot, "s1" to "s6". */
    saveSlide: sets('setSlider', editors, `picture slot ${of} $status`, done),
    about: reads('getAbout', editors, of, {
      texts: 'about: about=about? aim=aim? mission=mission? vision=vision?',
    }),
    /** `section`: "A", "I", "M", "V" for the four texts, "SH" for the headings of the slider. */
    saveText: sets('setAbout', editors, `text section ${of} $status ${written}`, done),

    reasons: reads('getWhy', editors, of, { reasons: 'why: title=title? content=content? files=img?' }),
    saveReason: sets('setWhy', editors, `title content $picture item ${of} $status ${written}`, done),
    saveReasonPicture: sets('setWhyImg', editors, `picture item ${of} $status`, done),

    /** Programmes of the slots "1" to "3" are always there. */
    programmes: reads('getProg', editors, of, {
      programmes: 'prog: title=title content=content? age=age? number#=flg files=img? id=xi',
    }),
    addProgramme: adds('addProg', editors, of, done),
    saveProgramme: sets('setProg', editors, `title content age number ${of} $status ${written}`, done),
    saveProgrammePicture: sets('setPrgImg', editors, `picture id:websiteProgramme ${of}`, done),
    deleteProgramme: takesBack('delProg', editors, 'id:websiteProgramme $bid $otype', done),

    features: reads('getFeat', editors, of, {
      features: 'feat: f1=f1? f2=f2? f3=f3? f4=f4? f5=f5? f6=f6? f7=f7? f8=f8? f9=f9? f10=f10?',
    }),
    /** `slot`: "f1" to "f10", or nothing for the first free one. No text empties it. `seen`: what stood there. */
    saveFeature: sets('setFeat', editors, `text slot ${of} $status seen?`, { ...done, slot: as<string>('xl') }),

    admission: reads('getAdm', editors, of, { admission: 'adm: content=content? requirements=req? files=file?' }),
    saveAdmission: sets('setAdm', editors, `content requirements $file ${of} $status ${written}`, done),
    saveAdmissionFile: sets('setAdmFile', editors, `file ${of}`, done),

    contact: reads('getContact', editors, of, {
      contact: 'phone=phone mail=email other=cemail? days=opnDys line1=add1 line2=add2',
    }),
    /** `other`: another address for mail, which stays as it is when it is left out. */
    saveContact: sets('setContact', editors, `phone mail other days line1 line2 ${of} $status ${written}`, done),
    socialPages: reads('getSocial', editors, of, { pages: 'feat: twitter=f1 linkedin=f2 youtube=f3 facebook=f4' }),
    saveSocialPages: sets('updSocial', editors, `twitter linkedin youtube facebook ${of} $status ${written}`, done),

    albums: reads('selGal', editors, of, { albums: 'gallery: number=galId name=name files=thumbs? id=xg' }),
    addAlbum: adds('addGal', editors, `name ${of} $status`, {
      ...done,
      number: as<number>('lastInsertId'),
      id: as<string>('xl'),
    }),
    renameAlbum: sets('updGal', editors, 'name id:websiteAlbum', done),
    deleteAlbum: takesBack('delGal', editors, 'id:websiteAlbum', done),
    pictures: reads('selImg', editors, 'id:websiteAlbum', {
      albums: as<{ list: { name: string; xi: string }[] }[]>('gallery'),
    }),
    addPictures: adds('addImg', editors, 'id:websiteAlbum pictures[]', done),
    deletePicture: takesBack('delImg', editors, 'id:websitePicture', done),

    /** `choice`: the designs that can be chosen, joined by ","; none once one is. */
    design: reads('getDesign', editors, of, { design: as<string>('themeCd'), choice: as<string | null>('isLocked') }),
    chooseDesign: sets('updateDesign', editors, `design $status ${of}`, done),

    franchise: reads('selFran', editors, of, {
      details: 'vdoList: number heading content? id=xd',
      picture: as<string | null>('xl'),
    }),
    addDetail: adds('addFran', editors, `heading content ${of} $status`, {
      ...done,
      number: as<number>('lastInsertId'),
      id: as<string>('xl'),
    }),
    changeDetail: sets('updFran', editors, `id:websiteDetail heading content ${written}`, done),
    deleteDetail: takesBack('delFran', editors, 'id:websiteDetail', done),
    saveFranchisePicture: sets('setFranImg', editors, `picture ${of}`, done),

    branches: reads('selBranch', editors, of, {
      branches: 'vdoList: _ name line1 line2? days phone mail map? id=xd',
    }),
    addBranch: adds('addBranch', editors, `name phone mail days line1 line2 map ${of} $status`, {
      ...done,
      number: as<number>('lastInsertId'),
      id: as<string>('xl'),
    }),
    changeBranch: sets('updBranch', editors, `id:websiteBranch name phone mail days line1 line2 map ${written}`, done),
    deleteBranch: takesBack('delBranch', editors, 'id:websiteBranch', done),
  },
  'Website',
);
