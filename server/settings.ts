/** The settings of a deployment, read from environment variables when the server starts. */
import { existsSync, statSync } from 'node:fs';
import { isIP } from 'node:net';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Deployment } from '../contract/deployment.ts';

const env = process.env;

/** This file runs from `server` in development, and from the `server` folder of a build otherwise. */
const folderOfThisFile = dirname(fileURLToPath(import.meta.url));
/** The project's folder: the nearest one with a package.json. */
let project = folderOfThisFile;
while (!existsSync(join(project, 'package.json'))) project = dirname(project);
/** Only a build has a folder `start` beside the folder `server`. */
const isBuilt = existsSync(join(folderOfThisFile, '..', 'start'));
/** The build whose pages the server shows. A server that runs from a build shows the pages of that same build. */
const build = isBuilt ? join(folderOfThisFile, '..') : join(project, 'dist');

const archivesOfBuild = join(build, 'archives');

/** Splits a text as "a, b" into its items. */
const readList = (text = '') =>
  text
    .split(',')
    .map(item => item.trim())
    .filter(Boolean);
const readOrigins = (text?: string) => readList(text).map(origin => origin.replace(/\/+$/, ''));
/** The addresses where people open the app. Only pages from these addresses and from localhost may call the server. */
const origins = readOrigins(env.ORVELLIUM_ORIGINS);
const hostOf = (origin = '') => (URL.canParse(origin) ? new URL(origin).hostname : 'localhost');

const isDemo = env.ORVELLIUM_DEMO === 'yes';
/** Where the deployment has set no text, the demo shows an example. Other deployments show nothing. */
const orDemoExample = (text: string | undefined, example: string) => text || (isDemo ? example : '');
/** The phone number with which everybody can try the app, and its one-time password: "9999990000:1234". */
const [, trialNumber, trialCode] = /^(\d{10}):(\d{4})$/.exec(env.ORVELLIUM_TRIAL ?? '') ?? [];

/** What the server tells every phone about this deployment. */
const deployment: Deployment = {
  edition: env.ORVELLIUM_EDITION || '',
  help: {
    phones: readList(orDemoExample(env.ORVELLIUM_HELP_PHONES, '+91 00000 00001, +91 00000 00002')),
    mail: orDemoExample(env.ORVELLIUM_HELP_MAIL, 'help@example.org'),
    place: orDemoExample(env.ORVELLIUM_HELP_PLACE, 'Orvellium, 1 Example Road, Pune'),
  },
  store: env.ORVELLIUM_STORE || '',
  trial: trialNumber && trialCode ? { number: trialNumber, code: trialCode } : null,
};

export const settings = {
  port: Number(env.PORT || 8080),
  host: env.HOST || 'localhost',
  /** The data folder, with the database and the files that people have uploaded. */
  data: resolve(env.ORVELLIUM_DATA || join(project, 'data')),
  /** The address of a PostgreSQL server, "postgres://...". Processes that share it must share the data folder too. */
  database: env.ORVELLIUM_DATABASE,
  /** The proxies that are believed when they say from which address a call came. "loopback" is any on this machine. */
  proxies: ['loopback', ...readList(env.ORVELLIUM_PROXIES)],
  build,
  /** Where the build left the start page, the web edition and the signed archives. */
  pages: join(build, 'start'),
  web: join(build, 'web'),
  archives: resolve(env.ORVELLIUM_ARCHIVES || archivesOfBuild),
  /** The private key with which the build signs updates. */
  updateKey: join(project, 'keys', 'update.pem'),
  origins,
  /** The origins of institutes' own websites, which may show the portal in a frame. */
  portalSites: readOrigins(env.ORVELLIUM_PORTAL_SITES),
  /** User ids that can sign in to the portal on the website of any institute. */
  portalGuests: readList(env.ORVELLIUM_PORTAL_GUESTS),
  /** The common domain of several hosts, ".example.org". All of them get its cookies, so people sign in only once. */
  domain: env.ORVELLIUM_DOMAIN?.replace(/^\.*/, '.'),
  /** The address of a page that shows office documents in the web edition. */
  viewer: env.ORVELLIUM_VIEWER || '',
  /** The hosts for files and for the calls of the modules (the "box server"). Phones get them with each account. */
  fileServer: env.ORVELLIUM_FILE_SERVER || hostOf(origins[0]),
  boxServer: env.ORVELLIUM_BOX_SERVER || hostOf(origins[0]),
  /** The oEmbed address of the public video site, where the server asks for the titles of videos. */
  videoSite: env.ORVELLIUM_VIDEO_SITE || 'https://www.youtube.com/oembed',
  /**
   * The push services of browsers, by host, including all hosts below them. A phone tells the server which address to
   * call for a push message, and the server calls no other hosts.
   */
  pushServices: readList(
    env.ORVELLIUM_PUSH_SERVICES || 'fcm.googleapis.com, push.services.mozilla.com, push.apple.com, notify.windows.com',
  ),
  /** How many gigabytes of files one student may store. Staff may store fifty times as much. */
  storage: Number(env.ORVELLIUM_STORAGE || 1),
  /** How many students can open an exam paper in one second. The others wait in a queue. */
  examOpenings: Number(env.ORVELLIUM_EXAM_OPENINGS || 50),
  /**
   * The HTTP request that sends an SMS. Its address and body contain {to} for the number and {text} for the message.
   * With a body it is a POST. Some gateways answer with status 200 even after a failure. For them, `answer` is a text
   * that only the answer to a successful request contains.
   */
  sms: {
    url: env.ORVELLIUM_SMS_URL || '',
    body: env.ORVELLIUM_SMS_BODY || '',
    headers: (env.ORVELLIUM_SMS_HEADERS || '').split('|').filter(Boolean),
    answer: env.ORVELLIUM_SMS_ANSWER || '',
  },
  /** The mail server, as "smtps://user:password@host", and the sender's address. */
  mail: { server: env.ORVELLIUM_MAIL_SERVER || '', from: env.ORVELLIUM_MAIL_FROM || '' },
  /** The path of the module that connects the bank, see `bank.ts`. */
  bank: env.ORVELLIUM_BANK && resolve(env.ORVELLIUM_BANK),
  /** The account that the workbench uses to sign in to the portal, as "user id:password". */
  testAccount: env.ORVELLIUM_TEST_ACCOUNT || '',
  /** Whether this is the demo. It has example institutes, an outbox, a settable clock and a page instead of the bank. */
  demo: isDemo,
  deployment,
};

/** Thrown with the reason why the server can't start. Its message is printed without a stack trace. */
export class CannotStart extends Error {}

const isFile = (path: string) => !!statSync(path, { throwIfNoEntry: false })?.isFile();
const isFolder = (path: string) => !!statSync(path, { throwIfNoEntry: false })?.isDirectory();
/** "app.example.org", "[::1]" or, in a setting for one host, only its label "app". */
const isHost = (text: string) => /^[\w.:[\]-]+$/.test(text);
const isWebAddress = (text: string) => /^https?:/i.test(text) && URL.canParse(text);
const isMailServer = (text: string) => /^smtps?:/i.test(text) && URL.canParse(text);

/** Settings with which the server could not do its work: a sentence about each, for the person who runs the server. */
export function faultsOf(chosen: typeof settings) {
  const { demo, proxies, origins, portalSites, domain, viewer, sms, mail, port, storage, examOpenings } = chosen;
  const { archives, bank, database, pushServices, videoSite } = chosen;
  const faults: string[] = [];
  function need(isValid: unknown, fault: string) {
    if (!isValid) faults.push(fault);
  }
  function needOrigins(name: string, sites: readonly string[]) {
    for (const site of sites) {
      need(
        URL.canParse(site) && new URL(site).origin === site,
        `${name} has "${site}", which is not an address such as "https://app.example.org".`,
      );
    }
  }
  need(Number.isInteger(port) && port >= 0 && port < 65_536, 'PORT has to be a number below 65536.');
  need(storage > 0, 'ORVELLIUM_STORAGE has to be a number of gigabytes.');
  need(examOpenings > 0, 'ORVELLIUM_EXAM_OPENINGS has to be a number.');
  // The first proxy is the one on this machine, which no variable names. The others are addresses, ranges as
  // "10.0.0.0/8", or the web server's names for private networks, "linklocal" and "uniquelocal".
  for (const proxy of proxies.slice(1)) {
    need(
      isIP(proxy.replace(/\/.*/, '')) || /^(link|unique)local$/.test(proxy),
      `ORVELLIUM_PROXIES has "${proxy}", which is not an IP address.`,
    );
  }
  needOrigins('ORVELLIUM_ORIGINS', origins);
  needOrigins('ORVELLIUM_PORTAL_SITES', portalSites);
  need(
    !domain || origins.every(origin => `.${hostOf(origin)}`.endsWith(domain)),
    'ORVELLIUM_DOMAIN has to be a part of every address in ORVELLIUM_ORIGINS. Otherwise nobody could sign in there.',
  );
  need(
    !database || /^postgres(ql)?:/.test(database),
    'ORVELLIUM_DATABASE is not an address such as "postgres://user:password@host/orvellium".',
  );
  // The folder of the build is missing only until the first build.
  need(
    archives === archivesOfBuild || isFolder(archives),
    'ORVELLIUM_ARCHIVES does not name a folder: no phone could install the app.',
  );
  need(!bank || isFile(bank), 'ORVELLIUM_BANK does not name a file.');
  for (const host of pushServices)
    need(isHost(host), `ORVELLIUM_PUSH_SERVICES has "${host}", which is not a host such as "push.example.org".`);
  for (const [name, host] of [
    ['ORVELLIUM_FILE_SERVER', chosen.fileServer],
    ['ORVELLIUM_BOX_SERVER', chosen.boxServer],
  ] as const)
    need(isHost(host), `${name} has "${host}", which is not the label of a host, such as "files".`);
  need(isWebAddress(videoSite), 'ORVELLIUM_VIDEO_SITE is not an address.');
  need(!viewer || isWebAddress(viewer), 'ORVELLIUM_VIEWER is not an address.');
  const { store, trial } = chosen.deployment;
  need(!store || isWebAddress(store), 'ORVELLIUM_STORE is not an address.');
  need(
    trial || !env.ORVELLIUM_TRIAL,
    'ORVELLIUM_TRIAL has to be a number and its password, such as "9999990000:1234".',
  );
  // The demo runs without the settings below.
  if (demo) return faults;
  need(
    origins.length,
    'ORVELLIUM_ORIGINS is missing: the address where people open the app, such as "https://app.example.org".',
  );
  need(
    sms.url,
    'ORVELLIUM_SMS_URL is missing: the address of the gateway that sends SMS. Nobody could sign in without it.',
  );
  const smsRequest = sms.url + sms.body;
  const namesNumberAndText = smsRequest.includes('{to}') && smsRequest.includes('{text}');
  need(
    !sms.url || (isWebAddress(sms.url) && namesNumberAndText),
    'ORVELLIUM_SMS_URL has to be an address, and it or ORVELLIUM_SMS_BODY has to contain {to} and {text}.',
  );
  need(
    !URL.canParse(sms.url) || !new URL(sms.url).username,
    'ORVELLIUM_SMS_URL has a user and a password. They belong in ORVELLIUM_SMS_HEADERS, as in "Authorization: Basic ...".',
  );
  for (const header of sms.headers) {
    need(
      /^[\w-]+:./.test(header),
      'ORVELLIUM_SMS_HEADERS has a header that does not begin with a name and ":", as "Authorization: ..." does.',
    );
    // Quotes that a text program has made round, for example, can't be sent.
    need(/^[\t -~\u0080-\u00ff]*$/.test(header), 'ORVELLIUM_SMS_HEADERS has a character that no header can have.');
  }
  need(
    !mail.server || isMailServer(mail.server),
    'ORVELLIUM_MAIL_SERVER is not an address such as "smtps://user:password@host".',
  );
  need(
    Boolean(mail.server) === Boolean(mail.from),
    'ORVELLIUM_MAIL_SERVER and ORVELLIUM_MAIL_FROM belong together: one is missing.',
  );
  return faults;
}
