/**
 * The institute's website, as its office fills it in. A picture travels as a list of one file. Every change answers the
 * ticks as they are then.
 */
import { as, method, service } from '../service.ts';

const done = { stat: as<string>() };
const of = '$bid $otype $eovid';

export const websiteService = service(
  'dwrWebAdmService',
  {
    getStat: method('admin', of, done),

    /** `tmpDta`: heading and sub heading, joined. */
    getSlider: method('admin', of, {
      tmpDta: as<string | null>(),
      feat: 'f1=f1? f2=f2? f3=f3? f4=f4? f5=f5? f6=f6?',
    }),
    /** No picture empties the slot, "s1" to "s6". */
    setSlider: method('admin', `picture slot ${of} $status`, done),
    getAbout: method('admin', of, {
      about: 'about=about? aim=aim? mission=mission? vision=vision?',
    }),
    /** `section`: "A", "I", "M", "V" for the four texts, "SH" for the headings of the slider. */
    setAbout: method('admin', `text section ${of} $status`, done),

    getWhy: method('admin', of, { why: 'title=title? content=content? files=img?' }),
    setWhy: method('admin', `title content $picture item ${of} $status`, done),
    setWhyImg: method('admin', `picture item ${of} $status`, done),

    /** Programmes of the slots "1" to "3" are always there. */
    getProg: method('admin', of, {
      prog: 'title=title content=content? age=age? number=flg files=img? id=xi',
    }),
    addProg: method('admin', of, done),
    setProg: method('admin', `title content age number ${of} $status`, done),
    setPrgImg: method('admin', `picture id:websiteProgramme ${of}`, done),
    delProg: method('admin', 'id:websiteProgramme $bid $otype', done),

    getFeat: method('admin', of, {
      feat: 'f1=f1? f2=f2? f3=f3? f4=f4? f5=f5? f6=f6? f7=f7? f8=f8? f9=f9? f10=f10?',
    }),
    /** `slot`: "f1" to "f10", or nothing for the first free one. No text empties it. */
    setFeat: method('admin', `text slot ${of} $status`, { ...done, xl: as<string>() }),

    getAdm: method('admin', of, { adm: 'content=content? requirements=req? files=file?' }),
    setAdm: method('admin', `content requirements $file ${of} $status`, done),
    setAdmFile: method('admin', `file ${of}`, done),

    getContact: method('admin', of, {
      contact: 'phone=phone mail=email other=cemail? days=opnDys line1=add1 line2=add2',
    }),
    /** `other`: another address for mail, which stays as it is when it is left out. */
    setContact: method('admin', `phone mail other days line1 line2 ${of} $status`, done),
    getSocial: method('admin', of, { feat: 'twitter=f1 linkedin=f2 youtube=f3 facebook=f4' }),
    updSocial: method('admin', `twitter linkedin youtube facebook ${of} $status`, done),

    selGal: method('admin', of, { gallery: 'number=galId name=name files=thumbs? id=xg' }),
    addGal: method('admin', `name ${of} $status`, { ...done, lastInsertId: as<number>(), xl: as<string>() }),
    updGal: method('admin', 'name id:websiteAlbum', done),
    delGal: method('admin', 'id:websiteAlbum', done),
    selImg: method('admin', 'id:websiteAlbum', { gallery: as<{ list: { name: string; xi: string }[] }[]>() }),
    addImg: method('admin', 'id:websiteAlbum pictures[]', done),
    delImg: method('admin', 'id:websitePicture', done),

    /** `isLocked`: the designs that can be chosen, joined by ","; none once one is. */
    getDesign: method('admin', of, { themeCd: as<string>(), isLocked: as<string | null>() }),
    updateDesign: method('admin', `design $status ${of}`, done),

    selFran: method('admin', of, { vdoList: 'number heading content? id=xd', xl: as<string | null>() }),
    addFran: method('admin', `heading content ${of} $status`, {
      ...done,
      lastInsertId: as<number>(),
      xl: as<string>(),
    }),
    updFran: method('admin', 'id:websiteDetail heading content', done),
    delFran: method('admin', 'id:websiteDetail', done),
    setFranImg: method('admin', `picture ${of}`, done),

    selBranch: method('admin', of, {
      vdoList: '_ name line1 line2? days phone mail map? id=xd',
    }),
    addBranch: method('admin', `name phone mail days line1 line2 map ${of} $status`, { ...done, xl: as<string>() }),
    updBranch: method('admin', 'id:websiteBranch name phone mail days line1 line2 map', done),
    delBranch: method('admin', 'id:websiteBranch', done),
  },
  'Website',
);
