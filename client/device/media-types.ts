/**
 * Finds the media type of a file by the ending of its name. Below each top-level type stand its subtypes, each with its
 * endings: `jpeg jpeg jpg jpe` below `image` says that "x.jpg" is "image/jpeg".
 */
import { extensionOf } from '../../contract/files.ts';

const endingsOfTypes = {
  application: `
    andrew-inset ez; applixware aw; atom+xml atom; atomcat+xml atomcat; atomsvc+xml atomsvc; ccxml+xml ccxml;
    cu-seeme cu; davmount+xml davmount; ecmascript ecma; emma+xml emma; epub+zip epub; font-tdpfr pfr;
    hyperstudio stk; java-archive jar; java-serialized-object ser; java-vm class; javascript js; json json;
    lost+xml lostxml; mac-binhex40 hqx; mac-compactpro cpt; marc mrc; mathml+xml mathml; mbox mbox;
    mediaservercontrol+xml mscml; mp4 mp4s; msword doc dot; mxf mxf; oda oda; oebps-package+xml opf; ogg ogx;
    onenote onetoc onetoc2 onetmp onepkg; patch-ops-error+xml xer; pdf pdf; pgp-encrypted pgp;
    pgp-signature asc sig; pics-rules prf; pkcs10 p10; pkcs7-signature p7s; pkix-cert cer; pkix-crl crl;
    pkix-pkipath pkipath; pkixcmp pki; pls+xml pls; prs.cww cww; rdf+xml rdf; reginfo+xml rif;
    relax-ng-compact-syntax rnc; resource-lists+xml rl; resource-lists-diff+xml rld; rls-services+xml rs;
    rsd+xml rsd; rss+xml rss; rtf rtf; sbml+xml sbml; scvp-cv-request scq; scvp-cv-response scs;
    scvp-vp-request spq; scvp-vp-response spp; sdp sdp; set-payment-initiation setpay;
    set-registration-initiation setreg; shf+xml shf; sparql-query rq; sparql-results+xml srx; srgs gram;
    srgs+xml grxml; ssml+xml ssml; vnd.3gpp.pic-bw-large plb; vnd.3gpp.pic-bw-small psb; vnd.3gpp.pic-bw-var pvb;
    vnd.3gpp2.tcap tcap; vnd.3m.post-it-notes pwn; vnd.accpac.simply.aso aso; vnd.accpac.simply.imp imp;
    vnd.acucobol acu; vnd.adobe.air-application-installer-package+zip air; vnd.adobe.xdp+xml xdp;
    vnd.adobe.xfdf xfdf; vnd.airzip.filesecure.azf azf; vnd.airzip.filesecure.azs azs; vnd.amazon.ebook azw;
    vnd.americandynamics.acc acc; vnd.amiga.ami ami; vnd.android.package-archive apk;
    vnd.anser-web-certificate-issue-initiation cii; vnd.anser-web-funds-transfer-initiation fti;
    vnd.antix.game-component atx; vnd.apple.installer+xml mpkg; vnd.arastra.swi swi; vnd.audiograph aep;
    vnd.blueice.multipass mpm; vnd.bmi bmi; vnd.businessobjects rep; vnd.chemdraw+xml cdxml;
    vnd.chipnuts.karaoke-mmd mmd; vnd.cinderella cdy; vnd.claymore cla; vnd.commonspace csp;
    vnd.contact.cmsg cdbcmsg; vnd.cosmocaller cmc; vnd.crick.clicker clkx; vnd.crick.clicker.keyboard clkk;
    vnd.crick.clicker.palette clkp; vnd.crick.clicker.template clkt; vnd.crick.clicker.wordbank clkw;
    vnd.criticaltools.wbs+xml wbs; vnd.ctc-posml pml; vnd.cups-ppd ppd; vnd.curl.car car; vnd.curl.pcurl pcurl;
    vnd.data-vision.rdz rdz; vnd.denovo.fcselayout-link fe_launch; vnd.dna dna; vnd.dolby.mlp mlp; vnd.dpgraph dpg;
    vnd.dreamfactory dfac; vnd.dynageo geo; vnd.ecowin.chart mag; vnd.enliven nml; vnd.epson.esf esf;
    vnd.epson.msf msf; vnd.epson.quickanime qam; vnd.epson.salt slt; vnd.epson.ssf ssf; vnd.ezpix-album ez2;
    vnd.ezpix-package ez3; vnd.fdf fdf; vnd.fdsn.mseed mseed; vnd.flographit gph; vnd.fluxtime.clip ftc;
    vnd.frogans.fnc fnc; vnd.frogans.ltf ltf; vnd.fsc.weblaunch fsc; vnd.fujitsu.oasys oas; vnd.fujitsu.oasys2 oa2;
    vnd.fujitsu.oasys3 oa3; vnd.fujitsu.oasysgp fg5; vnd.fujitsu.oasysprs bh2; vnd.fujixerox.ddd ddd;
    vnd.fujixerox.docuworks xdw; vnd.fujixerox.docuworks.binder xbd; vnd.fuzzysheet fzs; vnd.genomatix.tuxedo txd;
    vnd.geogebra.file ggb; vnd.geogebra.tool ggt; vnd.gmx gmx; vnd.google-earth.kml+xml kml;
    vnd.google-earth.kmz kmz; vnd.groove-account gac; vnd.groove-help ghf; vnd.groove-identity-message gim;
    vnd.groove-injector grv; vnd.groove-tool-message gtm; vnd.groove-tool-template tpl; vnd.groove-vcard vcg;
    vnd.handheld-entertainment+xml zmm; vnd.hbci hbci; vnd.hhe.lesson-player les; vnd.hp-hpgl hpgl;
    vnd.hp-hpid hpid; vnd.hp-hps hps; vnd.hp-jlyt jlt; vnd.hp-pcl pcl; vnd.hp-pclxl pclxl;
    vnd.hydrostatix.sof-data sfd-hdstx; vnd.ibm.minipay mpy; vnd.ibm.rights-management irm;
    vnd.ibm.secure-container sc; vnd.igloader igl; vnd.immervision-ivp ivp; vnd.immervision-ivu ivu;
    vnd.intu.qbo qbo; vnd.intu.qfx qfx; vnd.ipunplugged.rcprofile rcprofile; vnd.irepository.package+xml irp;
    vnd.is-xpr xpr; vnd.jam jam; vnd.jcp.javame.midlet-rms rms; vnd.jisp jisp; vnd.joost.joda-archive joda;
    vnd.kde.karbon karbon; vnd.kde.kchart chrt; vnd.kde.kformula kfo; vnd.kde.kivio flw; vnd.kde.kontour kon;
    vnd.kde.kspread ksp; vnd.kenameaapp htke; vnd.kidspiration kia; vnd.kodak-descriptor sse;
    vnd.llamagraphics.life-balance.desktop lbd; vnd.llamagraphics.life-balance.exchange+xml lbe;
    vnd.lotus-1-2-3 123; vnd.lotus-approach apr; vnd.lotus-freelance pre; vnd.lotus-notes nsf;
    vnd.lotus-organizer org; vnd.lotus-screencam scm; vnd.lotus-wordpro lwp; vnd.macports.portpkg portpkg;
    vnd.mcd mcd; vnd.medcalcdata mc1; vnd.mediastation.cdkey cdkey; vnd.mfer mwf; vnd.mfmp mfm;
    vnd.micrografx.flo flo; vnd.micrografx.igx igx; vnd.mif mif; vnd.mobius.daf daf; vnd.mobius.dis dis;
    vnd.mobius.mbk mbk; vnd.mobius.mqy mqy; vnd.mobius.msl msl; vnd.mobius.plc plc; vnd.mobius.txf txf;
    vnd.mophun.application mpn; vnd.mophun.certificate mpc; vnd.mozilla.xul+xml xul; vnd.ms-artgalry cil;
    vnd.ms-cab-compressed cab; vnd.ms-excel xls xlm xla xlc xlt xlw; vnd.ms-excel.addin.macroenabled.12 xlam;
    vnd.ms-excel.sheet.binary.macroenabled.12 xlsb; vnd.ms-excel.sheet.macroenabled.12 xlsm;
    vnd.ms-excel.template.macroenabled.12 xltm; vnd.ms-fontobject eot; vnd.ms-htmlhelp chm; vnd.ms-ims ims;
    vnd.ms-lrm lrm; vnd.ms-pki.seccat cat; vnd.ms-pki.stl stl; vnd.ms-powerpoint ppt pps pot;
    vnd.ms-powerpoint.addin.macroenabled.12 ppam; vnd.ms-powerpoint.presentation.macroenabled.12 pptm;
    vnd.ms-powerpoint.slide.macroenabled.12 sldm; vnd.ms-powerpoint.slideshow.macroenabled.12 ppsm;
    vnd.ms-powerpoint.template.macroenabled.12 potm; vnd.ms-project mpp mpt;
    vnd.ms-word.document.macroenabled.12 docm; vnd.ms-word.template.macroenabled.12 dotm; vnd.ms-works wps wdb;
    x-123 wk; vnd.ms-wpl wpl; vnd.ms-xpsdocument xps; vnd.mseq mseq; vnd.musician mus; vnd.muvee.style msty;
    vnd.neurolanguage.nlu nlu; vnd.noblenet-directory nnd; vnd.noblenet-sealer nns; vnd.noblenet-web nnw;
    vnd.nokia.n-gage.data ngdat; vnd.nokia.n-gage.symbian.install n-gage; vnd.nokia.radio-preset rpst;
    vnd.nokia.radio-presets rpss; vnd.novadigm.edm edm; vnd.novadigm.edx edx; vnd.novadigm.ext ext;
    vnd.oasis.opendocument.chart odc; vnd.oasis.opendocument.chart-template otc;
    vnd.oasis.opendocument.database odb; vnd.oasis.opendocument.formula odf;
    vnd.oasis.opendocument.formula-template odft; vnd.oasis.opendocument.graphics odg;
    vnd.oasis.opendocument.graphics-template otg; vnd.oasis.opendocument.image odi;
    vnd.oasis.opendocument.image-template oti; vnd.oasis.opendocument.presentation odp;
    vnd.oasis.opendocument.spreadsheet ods; vnd.oasis.opendocument.spreadsheet-template ots;
    vnd.oasis.opendocument.text odt; vnd.oasis.opendocument.text-template ott; vnd.oasis.opendocument.text-web oth;
    vnd.olpc-sugar xo; vnd.oma.dd2+xml dd2; vnd.openofficeorg.extension oxt;
    vnd.openxmlformats-officedocument.presentationml.presentation pptx;
    vnd.openxmlformats-officedocument.presentationml.slide sldx;
    vnd.openxmlformats-officedocument.presentationml.slideshow ppsx;
    vnd.openxmlformats-officedocument.presentationml.template potx;
    vnd.openxmlformats-officedocument.spreadsheetml.sheet xlsx;
    vnd.openxmlformats-officedocument.spreadsheetml.template xltx;
    vnd.openxmlformats-officedocument.wordprocessingml.document docx;
    vnd.openxmlformats-officedocument.wordprocessingml.template dotx; vnd.osgi.dp dp; vnd.pg.format str;
    vnd.pg.osasli ei6; vnd.picsel efif; vnd.pocketlearn plf; vnd.powerbuilder6 pbd; vnd.previewsystems.box box;
    vnd.proteus.magazine mgz; vnd.publishare-delta-tree qps; vnd.pvi.ptid1 ptid; vnd.recordare.musicxml mxl;
    vnd.recordare.musicxml+xml musicxml; vnd.rim.cod cod; vnd.rn-realmedia rm; vnd.route66.link66+xml link66;
    vnd.seemail see; vnd.sema sema; vnd.semd semd; vnd.semf semf; vnd.shana.informed.formdata ifm;
    vnd.shana.informed.formtemplate itp; vnd.shana.informed.interchange iif; vnd.shana.informed.package ipk;
    vnd.smaf mmf; vnd.smart.teacher teacher; vnd.spotfire.dxp dxp; vnd.spotfire.sfs sfs; vnd.stardivision.calc sdc;
    vnd.stardivision.draw sda; vnd.stardivision.impress sdd; vnd.stardivision.math smf;
    vnd.stardivision.writer sdw vor; vnd.stardivision.writer-global sgl; vnd.sun.xml.calc sxc;
    vnd.sun.xml.calc.template stc; vnd.sun.xml.draw sxd; vnd.sun.xml.draw.template std; vnd.sun.xml.impress sxi;
    vnd.sun.xml.impress.template sti; vnd.sun.xml.math sxm; vnd.sun.xml.writer sxw; vnd.sun.xml.writer.global sxg;
    vnd.sun.xml.writer.template stw; vnd.svd svd; vnd.syncml+xml xsm; vnd.syncml.dm+wbxml bdm;
    vnd.syncml.dm+xml xdm; vnd.tao.intent-module-archive tao; vnd.tmobile-livetv tmo; vnd.trid.tpt tpt;
    vnd.triscape.mxs mxs; vnd.trueapp tra; vnd.uiq.theme utz; vnd.umajin umj; vnd.unity unityweb;
    vnd.uoml+xml uoml; vnd.vcx vcx; vnd.visionary vis; vnd.vsf vsf; vnd.wap.wbxml wbxml; vnd.wap.wmlc wmlc;
    vnd.wap.wmlscriptc wmlsc; vnd.webturbo wtb; vnd.wordperfect wpd; vnd.wqd wqd; vnd.wt.stf stf; vnd.xara xar;
    vnd.xfdl xfdl; vnd.yamaha.hv-dic hvd; vnd.yamaha.hv-script hvs; vnd.yamaha.hv-voice hvp;
    vnd.yamaha.openscoreformat osf; vnd.yamaha.openscoreformat.osfpvg+xml osfpvg; vnd.yamaha.smaf-audio saf;
    vnd.yamaha.smaf-phrase spf; vnd.yellowriver-custom-menu cmp; vnd.zzazz.deck+xml zaz; voicexml+xml vxml;
    winhlp hlp; wsdl+xml wsdl; wspolicy+xml wspolicy; x-abiword abw; x-ace-compressed ace; x-authorware-map aam;
    x-authorware-seg aas; x-bcpio bcpio; x-bittorrent torrent; x-bzip bz; x-cdlink vcd; x-chat chat;
    x-chess-pgn pgn; x-cpio cpio; x-csh csh; x-doom wad; x-dtbncx+xml ncx; x-dtbook+xml dtb; x-dtbresource+xml res;
    x-dvi dvi; x-font-bdf bdf; x-font-ghostscript gsf; x-font-linux-psf psf; x-font-pcf pcf; x-font-snf snf;
    x-futuresplash spl; x-gnumeric gnumeric; x-gtar gtar; x-hdf hdf; x-java-jnlp-file jnlp; x-latex latex;
    x-ms-application application; x-ms-wmd wmd; x-ms-wmz wmz; x-ms-xbap xbap; x-msaccess mdb; x-msbinder obd;
    x-mscardfile crd; x-msclip clp; x-msmetafile wmf; x-msmoney mny; x-mspublisher pub; x-msschedule scd;
    x-msterminal trm; x-mswrite wri; x-pkcs7-certreqresp p7r; x-rar-compressed rar; x-sh sh; x-shar shar;
    x-shockwave-flash swf; x-silverlight-app xap; x-stuffit sit; x-stuffitx sitx; x-sv4cpio sv4cpio;
    x-sv4crc sv4crc; x-tar tar tgz; x-tcl tcl; x-tex tex; x-tex-tfm tfm; x-ustar ustar; x-wais-source src;
    x-xfig fig; x-xpinstall xpi; xenc+xml xenc; xml xml xsl; xml-dtd dtd; xop+xml xop; xslt+xml xslt;
    xspf+xml xspf; zip zip; x-indesign indd; octet-stream dat; x-gzip gz; vnd.hzn-3d-crossword x3d;
    vnd.oasis.opendocument.text-master otm; x-font-otf otf; x-font-ttf ttf ttc; font-woff woff`,
  audio: `
    adpcm adp; mp4 mp4a; mp4a-latm m4a m4p; mpeg mpga mp2 mp2a mp3 m2a m3a; ogg oga ogg spx; vnd.digital-winds eol;
    vnd.dts dts; vnd.dts.hd dtshd; vnd.lucent.voice lvp; vnd.ms-playready.media.pya pya;
    vnd.nuera.ecelp4800 ecelp4800; vnd.nuera.ecelp7470 ecelp7470; vnd.nuera.ecelp9600 ecelp9600; x-aac aac;
    x-mpegurl m3u; x-ms-wax wax; x-ms-wma wma; x-pn-realaudio-plugin rmp; x-wav wav; webm weba`,
  chemical: `
    x-cdx cdx; x-cif cif; x-cmdf cmdf; x-cml cml; x-csml csml; x-xyz xyz`,
  image: `
    bmp bmp; cgm cgm; g3fax g3; gif gif; ief ief; jp2 jp2; jpeg jpeg jpg jpe; png png; prs.btif btif;
    svg+xml svg svgz; vnd.adobe.photoshop psd; vnd.dwg dwg; vnd.dxf dxf; vnd.fastbidsheet fbs; vnd.fpx fpx;
    vnd.fst fst; vnd.fujixerox.edmics-mmr mmr; vnd.fujixerox.edmics-rlc rlc; vnd.ms-modi mdi; vnd.net-fpx npx;
    vnd.wap.wbmp wbmp; vnd.xiff xif; x-cmu-raster ras; x-cmx cmx; x-icon ico; vnd.zbrush.pcx pcx;
    x-portable-anymap pnm; x-portable-bitmap pbm; x-portable-graymap pgm; x-portable-pixmap ppm; x-rgb rgb;
    x-xbitmap xbm; x-xpixmap xpm; x-xwindowdump xwd`,
  model: `
    vnd.dwf dwf; vnd.gdl gdl; vnd.gtw gtw; vnd.mts mts; vnd.vtu vtu`,
  text: `
    css css; csv csv; html html htm; plain txt text conf def list log in; vnd.curl curl; vnd.curl.dcurl dcurl;
    vnd.curl.scurl scurl; vnd.curl.mcurl mcurl; vnd.fly fly; vnd.fmi.flexstor flx; vnd.graphviz gv;
    vnd.in3d.3dml 3dml; vnd.in3d.spot spot; vnd.sun.j2me.app-descriptor jad; vnd.wap.wml wml;
    vnd.wap.wmlscript wmls; x-java-source java; x-setext etx; x-uuencode uu; x-vcalendar vcs; x-vcard vcf`,
  video: `
    3gpp 3gp; 3gpp2 3g2; h261 h261; h263 h263; h264 h264; jpeg jpgv; mp4 mp4 mp4v mpg4 m4v; webm webm;
    mpeg mpeg mpg mpe m1v; ogg ogv; quicktime qt mov; vnd.fvt fvt; vnd.mpegurl mxu m4u;
    vnd.ms-playready.media.pyv pyv; vnd.vivo viv; x-f4v f4v; x-fli fli; x-flv flv; x-ms-asf asf asx; x-ms-wm wm;
    x-ms-wmv wmv; x-ms-wmx wmx; x-ms-wvx wvx; x-msvideo avi; x-sgi-movie movie`,
  'x-conference': `
    x-cooltalk ice`,
};
const readTypes = () =>
  new Map(
    Object.entries(endingsOfTypes).flatMap(([top, list]) =>
      list.split(';').flatMap(entry => {
        const [type, ...endings] = entry.trim().split(' ');
        return endings.map(ending => [ending, `${top}/${type}`] as const);
      }),
    ),
  );
/** The media type of each ending. The map is made when the first file is opened, so that the app starts sooner. */
let byEnding: ReturnType<typeof readTypes> | undefined;
/** A file with an unknown ending is opened as text. */
export function mediaTypeOf(name: string) {
  byEnding ??= readTypes();
  return byEnding.get(extensionOf(name)) ?? 'text/plain';
}
