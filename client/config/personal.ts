/**
 * The editions of the app, by their code: the institutes that an edition shows, its style sheet and its colour. The
 * `oType` of a school is "S".
 */
const editions: Record<string, { validOrgList: { orgId: string; oType: string }[]; css: string; colour: string }> = {
  mossbeck: { validOrgList: [{ orgId: '197', oType: 'S' }], css: 'mossBeck', colour: '#653b7b' },
};

let edition: (typeof editions)[string] | undefined;
try {
  const code = localStorage.getItem('appCode') ?? '';
  if (Object.hasOwn(editions, code)) edition = editions[code];
} catch {
  // A page without localStorage has the look of the usual edition.
}

window.validOrgList = edition?.validOrgList ?? [];
window.validPrsnlCss = edition?.css ?? 'orvellium';
window.validPrsnlStatusBar = edition?.colour ?? '#5185eb';
window.validateOrg = (organisation, type) =>
  !window.validOrgList.length ||
  window.validOrgList.some(({ orgId, oType }) => orgId === String(organisation) && oType === type);

// The style sheet sets this colour too, but it loads later, and the page would have no colour until then.
document.documentElement.style.setProperty('--edition', window.validPrsnlStatusBar);
const sheet = document.createElement('link');
sheet.rel = 'stylesheet';
// The style sheets lie beside this script. An inlined script has no address, so then the page's address is used.
const scriptAddress = (document.currentScript as HTMLScriptElement).src || document.baseURI;
sheet.href = new URL(`css/${window.validPrsnlCss}.css`, scriptAddress).href;
document.head.append(sheet);

export {};
