/** Rules for files that client and server both keep: how large, which kinds, what a name says about its file. */

/** A file is smaller than this. */
export const sizeLimit = 25 * 1024 * 1024;
/** The picture that stands for a file before it is fetched. */
export const previewLimit = 256 * 1024;

/** An id may have a prefix that names its kind or its server. Whatever else a text gives for one is none. */
export const isFileId = (text: string) => /^[\w-]{1,100}$/.test(text);

/** What computers run, or take settings from. */
const refused = new Set(
  `adp app asp bas bat cer chm cmd cnt com cpl crt csh der exe fxp gadget hlp hpj hta inf ins isp its js jse ksh lnk mad
  maf mag mam maq mar mas mat mau mav maw mda mdb mde mdt mdw mdz msc msh msh1 msh2 mshxml msh1xml msh2xml msi msp mst
  ops osd pcd pif plg prf prg pst reg scf scr sct shb shs ps1 ps1xml ps2 ps2xml psc1 psc2 tmp url vb vbe vbp vbs vsmacros
  vsw ws wsc wsf wsh xnk ade cla class grp jar mcf ocx pl xbap action apk bin command inf1 inx ipa isu job osx out paf rgs
  run u3p vbscript workflow`.split(/\s+/),
);

/**
 * What follows the last ".", or the whole name without one, up to a "?": names that were addresses have more behind it.
 * Some systems drop blanks and dots at a name's end.
 */
export const extensionOf = (name: string) =>
  name
    .replace(/\?[^.]*$/, '')
    .replace(/[. ]+$/, '')
    .split('.')
    .pop()!
    .toLowerCase();
/** A name and what follows its last dot, which people leave alone when they rename a file. */
export function nameParts(full: string) {
  const dot = full.lastIndexOf('.');
  return dot > 0 ? { name: full.slice(0, dot), extension: full.slice(dot + 1) } : { name: full, extension: '' };
}
export const joinName = (name: string, extension: string) => (extension ? `${name}.${extension}` : name);
export const isRefused = (name: string) => refused.has(extensionOf(name));

export type Kind = 'image' | 'audio' | 'video' | 'file';
const kinds: [Kind, RegExp][] = [
  ['image', /(jpg|jpeg|png)$/],
  ['audio', /(wav|mp3|aac|ogg|wma|alac|m4a|weba)$/],
  ['video', /(mov|mp4|wmv|flv|avi)$/],
];
export const kindOf = (name: string): Kind => kinds.find(([, ending]) => ending.test(extensionOf(name)))?.[0] ?? 'file';

/** Bytes as people read them; a text that has its unit stays. */
export function sizeText(size: string | number) {
  if (!Number(size)) return String(size || '');
  const bytes = Number(size);
  if (bytes < 100) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(2)} KB`;
  if (bytes < 1024 ** 3) return `${(bytes / 1024 ** 2).toFixed(2)} MB`;
  return `${(bytes / 1024 ** 3).toFixed(2)} GB`;
}

const two = (number: number) => String(number).padStart(2, '0');
/** Whole seconds as "mm:ss". */
export const durationText = (seconds: number) => `${two(Math.floor(seconds / 60))}:${two(seconds % 60)}`;
/** Seconds of "mm:ss"; nothing when there is none. */
export function durationOf(text: string) {
  const [minutes, seconds] = text.split(':').map(Number);
  return text && Number.isFinite(seconds) ? minutes! * 60 + seconds! : undefined;
}
