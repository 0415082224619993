/** Which files may be uploaded. */
import { extensionOf } from './files.ts';

/** A file has to be smaller than this many bytes. */
export const sizeLimit = 25 * 1024 * 1024;
/** The most bytes of a preview, the small picture that is shown before a file has been downloaded. */
export const previewLimit = 256 * 1024;

/** The extensions of programs, and of files that change a computer's settings. */
const refusedExtensions = new Set(
  `adp app asp bas bat cer chm cmd cnt com cpl crt csh der exe fxp gadget hlp hpj hta inf ins isp its js jse ksh lnk mad
  maf mag mam maq mar mas mat mau mav maw mda mdb mde mdt mdw mdz msc msh msh1 msh2 mshxml msh1xml msh2xml msi msp mst
  ops osd pcd pif plg prf prg pst reg scf scr sct shb shs ps1 ps1xml ps2 ps2xml psc1 psc2 tmp url vb vbe vbp vbs vsmacros
  vsw ws wsc wsf wsh xnk ade cla class grp jar mcf ocx pl xbap action apk bin command inf1 inx ipa isu job osx out paf rgs
  run u3p vbscript workflow`.split(/\s+/),
);
export const isRefused = (name: string) => refusedExtensions.has(extensionOf(name));
