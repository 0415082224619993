/**
 * Gives the app its look. Most people have the usual edition, which shows all institutes. An institute can have an
 * edition of its own, with another style sheet and colour, that shows only this institute. `globals.d.ts` explains the
 * names in `window`, which separately installed pages use too.
 */

interface Edition {
  validOrgList: typeof window.validOrgList;
  styleSheet: string;
  colour: string;
}
/** The editions of single institutes, by their code. */
const editions: Record<string, Edition> = {
  mossbeck: { validOrgList: [{ orgId: '197', oType: 'S' }], styleSheet: 'mossBeck', colour: '#653b7b' },
};

let edition: Edition | undefined;
try {
  const code = localStorage.getItem('appCode') ?? '';
  if (Object.hasOwn(editions, code)) edition = editions[code];
} catch {
  // A page without localStorage has the look of the usual edition.
}

window.validOrgList = edition?.validOrgList ?? [];
window.validPrsnlCss = edition?.styleSheet ?? 'orvellium';
window.validPrsnlStatusBar = edition?.colour ?? '#5185eb';
window.validateOrg = (organisation, type) =>
  !window.validOrgList.length ||
  window.validOrgList.some(({ orgId, oType }) => orgId === String(organisation) && oType === type);

// The style sheet sets this colour too, but it loads later, and the page would have no colour until then.
document.documentElement.style.setProperty('--edition', window.validPrsnlStatusBar);
// The phone's width, also while it is held sideways: the style sheets take the size of the letters from it.
document.documentElement.style.setProperty('--narrow-side', `${Math.min(screen.width, screen.height)}px`);
const sheet = document.createElement('link');
sheet.rel = 'stylesheet';
// The style sheets lie beside this script. An inlined script has no address, so then the page's address is used.
const scriptAddress = (document.currentScript as HTMLScriptElement).src || document.baseURI;
sheet.href = new URL(`css/${window.validPrsnlCss}.css`, scriptAddress).href;
document.head.append(sheet);

export {};
