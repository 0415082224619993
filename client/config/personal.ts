/** Client editions: which organisations an edition lists, its style sheet and its status-bar colour. */
const appCodeArr: Record<string, { validOrgList: { orgId: string; oType: string }[]; css: string; colour: string }> = {
  mossbeck: { validOrgList: [{ orgId: '197', oType: 'S' }], css: 'mossBeck', colour: '#653b7b' },
};

let edition: (typeof appCodeArr)[string] | undefined;
try {
  const code = localStorage.getItem('appCode') ?? '';
  if (Object.hasOwn(appCodeArr, code)) edition = appCodeArr[code];
} catch {}

window.validOrgList = edition?.validOrgList ?? [];
window.validPrsnlCss = edition?.css ?? 'orvellium';
window.validPrsnlStatusBar = edition?.colour ?? '#5185eb';
window.validateOrg = (organisation, type) =>
  !window.validOrgList.length ||
  window.validOrgList.some(({ orgId, oType }) => orgId === String(organisation) && oType === type);

// Every page has its colours, also where a browser denies it a store. They are there before the sheet is: nothing is
// painted in another edition's.
document.documentElement.style.setProperty('--edition', window.validPrsnlStatusBar);
const sheet = document.createElement('link');
sheet.rel = 'stylesheet';
// Beside this script, however deep the page lies. The shell's page has the script in it.
const place = (document.currentScript as HTMLScriptElement).src || document.baseURI;
sheet.href = new URL(`css/${window.validPrsnlCss}.css`, place).href;
document.head.append(sheet);

export {};
