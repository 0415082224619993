/**
 * Where the servers of this deployment are. Every address is scheme, host label and domain; change the tables below to
 * spread the servers over hosts.
 */
const mode = 1 as 1 | 2 | 3;
/** One process serves every role, at the address where the app was opened: no host has a label of its own. */
const isOneProcess = mode === 1;
const places = {
  1: { scheme: `${location.protocol}//`, domain: location.port && `:${location.port}`, topicPrfx: 'ts' },
  2: { scheme: 'https://', domain: '.test.orvellium.example', topicPrfx: 'ts' },
  3: { scheme: 'https://', domain: '.orvellium.example', topicPrfx: '' },
};
const host = (label: string) => (isOneProcess ? location.hostname : label);
const labels = {
  ux: host('ux'),
  account: host('accounts'),
  website: host('webadm'),
  school: host('school'),
  coaching: host('coaching'),
  manage: host('manage'),
  web: host('www'),
  file: host('files'),
};

const stored = (name: string) => {
  try {
    return localStorage.getItem(name) || undefined;
  } catch {
    // No store: this page runs outside the app, with its servers in cookies.
    window.isMblApp = false;
    return getCookie(name).replaceAll('"', '') || undefined;
  }
};

const OVConfig = {
  mode,
  updateKey: UPDATE_KEY,
  /** The address of a video's page at the public video site, up to the video's id. */
  videoWatch: 'https://www.youtube.com/watch?v=',
  /** Whether students find the search and their recent topics on the learning page. */
  learnSearch: false,
  /** The address of a server that is named by its label. */
  serverAt(label) {
    return this.scheme + host(label) + this.domain;
  },
  init() {
    Object.assign(this, places[mode]);
    const at = (label: string) => this.serverAt(label);
    const { file, ...servers } = labels;
    for (const [role, label] of Object.entries(servers)) Object.assign(this, { [role]: at(label) });
    this.fsMap = { '1': file, '2': file };
    const files = stored('fsid');
    const box = stored('bxid');
    if (files) this.file_server = at(files);
    if (box) this.box_server = at(box);
    this.ux_account = `${this.ux}/app/`;
    this.ux_coaching = `${this.ux}/Coaching/`;
    this.ux_school = `${this.ux}/School/`;
    this.ux_manage = `${this.ux}/Manage/`;
    this.ux_app_updates = `${this.ux}/server/`;
    this.fs = `${this.file_server}/Upload/`;
    this.bx_coaching = `${this.box_server}/Coaching/`;
    this.bx_school = `${this.box_server}/School/`;
    this.bx_orvell = `${this.box_server}/Orvell/`;
    this.bx_website = `${this.website}/Website/`;
    this.dwr_account = '/Login';
    this.dwr_school = '/School';
    this.dwr_coaching = '/Coaching';
    this.dwr_manage = '/Manage';
    this.dwr_website = '/Website';
    this.dwr_orvell = '/Orvell';
    this.dwr_file_server = '/Upload';
  },
} as OrvelliumConfig;

function getCookie(name: string) {
  const found = document.cookie.split(';').find(part => part.trimStart().startsWith(`${name}=`));
  return found ? found.trimStart().slice(name.length + 1) : '';
}
function setCookie(name: string, value: unknown, days: number) {
  const expires = new Date(Date.now() + days * 24 * 60 * 60 * 1000).toUTCString();
  // A port is no domain: on one machine the cookie belongs to the host.
  const domain = OVConfig.domain.startsWith('.') ? `;domain=${OVConfig.domain.replace(/:.*/, '')}` : '';
  // The same text for whoever reads it, in letters that a cookie can hold.
  const text = JSON.stringify(value).replace(
    /[;\u007f-\uffff]/g,
    letter => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
  // biome-ignore lint/suspicious/noDocumentCookie: the other way is not in every web view
  document.cookie = `${encodeURIComponent(name)}=${text}; expires=${expires}${domain}; path=/`;
}

OVConfig.init();
Object.assign(window, {
  OVConfig,
  getCookie,
  setCookie,
  setFileServer(id: string) {
    OVConfig.file_server = OVConfig.serverAt(id);
  },
  setBoxServer(id: string) {
    OVConfig.box_server = OVConfig.serverAt(id);
  },
  getFileServer(file = '') {
    const label = Object.entries(OVConfig.fsMap).find(([prefix]) => file.startsWith(prefix))?.[1] ?? labels.file;
    return OVConfig.serverAt(label) + OVConfig.dwr_file_server;
  },
  /** Leads to the accounts; with "login" to the sign-in, with any other word it ends the session. */
  cmnLogOut(kind?: string) {
    const place = kind === 'login' ? 'login' : 'logout';
    location.replace(`${OVConfig.account}/${kind ? place : 'switch'}`);
  },
});

export {};
