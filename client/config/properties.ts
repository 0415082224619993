/**
 * Sets the addresses of this deployment's servers. An address is made of a scheme, a host label and a domain: whoever
 * runs the servers on several hosts changes the mode and the tables below. `globals.d.ts` explains each setting.
 */
/** 1: one process on one host plays every server; 2: test servers; 3: production. */
const mode = 1 as 1 | 2 | 3;
/** The one process is at the address where the app was opened, and has no host labels. */
const isOneProcess = mode === 1;
/** The parts of all server addresses in each mode. */
const addressParts = {
  1: { scheme: `${location.protocol}//`, domain: location.port && `:${location.port}`, topicPrfx: 'ts' },
  2: { scheme: 'https://', domain: '.test.orvellium.example', topicPrfx: 'ts' },
  3: { scheme: 'https://', domain: '.orvellium.example', topicPrfx: '' },
};
/** The first part of a server's address, before `domain`. */
const host = (label: string) => (isOneProcess ? location.hostname : label);
/** The host label of each server. */
const labels = {
  ux: 'ux',
  account: 'accounts',
  website: 'webadm',
  school: 'school',
  coaching: 'coaching',
  manage: 'manage',
  web: 'www',
  file: 'files',
};

/** Reads a host label that the shell has stored for the open account. */
const readStored = (name: string) => {
  try {
    return localStorage.getItem(name) || undefined;
  } catch {
    // A page without localStorage runs outside the app, and finds the host labels in cookies, in quotes.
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
    Object.assign(this, addressParts[mode]);
    const { file, ...servers } = labels;
    for (const [role, label] of Object.entries(servers)) Object.assign(this, { [role]: this.serverAt(label) });
    // With several file servers, the beginning of a file's name tells which of them has the file.
    this.fsMap = { '1': host(file), '2': host(file) };
    // The file server has the files of the open account, and the "box server" answers its calls.
    const fileServer = readStored('fsid');
    const boxServer = readStored('bxid');
    if (fileServer) this.file_server = this.serverAt(fileServer);
    if (boxServer) this.box_server = this.serverAt(boxServer);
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
  const cookie = document.cookie.split(';').find(part => part.trimStart().startsWith(`${name}=`));
  return cookie ? cookie.trimStart().slice(name.length + 1) : '';
}
function setCookie(name: string, value: unknown, days: number) {
  const expires = new Date(Date.now() + days * 24 * 60 * 60 * 1000).toUTCString();
  // On one host `OVConfig.domain` is only a port, or empty: the cookie then belongs to that host.
  const domain = OVConfig.domain.startsWith('.') ? `;domain=${OVConfig.domain.replace(/:.*/, '')}` : '';
  // A cookie can't hold semicolons and letters beyond ASCII. JSON.parse turns these escapes back into them.
  const text = JSON.stringify(value).replace(
    /[;\u007f-\uffff]/g,
    letter => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
  // biome-ignore lint/suspicious/noDocumentCookie: some web views have no `cookieStore`
  document.cookie = `${encodeURIComponent(name)}=${text}; expires=${expires}${domain}; path=/`;
}

OVConfig.init();
Object.assign(window, {
  OVConfig,
  getCookie,
  setCookie,
  setFileServer(label: string) {
    OVConfig.file_server = OVConfig.serverAt(label);
  },
  setBoxServer(label: string) {
    OVConfig.box_server = OVConfig.serverAt(label);
  },
  getFileServer(file = '') {
    // Most names, such as "f3a9...", begin with no server's number. These files are on the server `labels.file`.
    const beginning = Object.keys(OVConfig.fsMap).find(start => file.startsWith(start)) ?? '';
    const label = OVConfig.fsMap[beginning] ?? labels.file;
    return OVConfig.serverAt(label) + OVConfig.dwr_file_server;
  },
  /** Logs nobody out itself, but opens a page: "logout", "login" or, without a target, the list of accounts. */
  cmnLogOut(target?: string) {
    let page = 'logout';
    if (!target) page = 'switch';
    if (target === 'login') page = 'login';
    location.replace(`${OVConfig.account}/${page}`);
  },
});

export {};
