/** What a deployment can set, read once from the environment. */
import { existsSync } from 'node:fs';
import { isIP } from 'node:net';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Deployment } from '../contract/deployment.ts';

const env = process.env;

/** The project's folder, whether this file runs as it is or bundled into a build. */
const here = dirname(fileURLToPath(import.meta.url));
let project = here;
while (!existsSync(join(project, 'package.json'))) project = dirname(project);
/** A running server stays with its own build, whatever is built beside it. */
const build = existsSync(join(here, '..', 'start')) ? join(here, '..') : join(project, 'dist');

const list = (text = '') =>
  text
    .split(',')
    .map(one => one.trim())
    .filter(Boolean);
/** Where people open the app; pages of these origins may call. The server's own address on this machine always may. */
const originsIn = (text?: string) => list(text).map(origin => origin.replace(/\/+$/, ''));
const origins = originsIn(env.ORVELLIUM_ORIGINS);
const hostOf = (origin = '') => (URL.canParse(origin) ? new URL(origin).hostname : 'localhost');

const isDemo = env.ORVELLIUM_DEMO === 'yes';
/** What a deployment has not set is empty; in the demo an example stands there. */
const orInDemo = (text: string | undefined, example: string) => text || (isDemo ? example : '');
const [, trialNumber, trialCode] = /^(\d{10}):(\d{4})$/.exec(env.ORVELLIUM_TRIAL ?? '') ?? [];

export const settings = {
  port: Number(env.PORT || 8080),
  host: env.HOST || 'localhost',
  /** Everything the server keeps: its database and the files of the people. */
  data: resolve(env.ORVELLIUM_DATA || join(project, 'data')),
  /** A PostgreSQL server, as "postgres://...", for several processes; they share the data folder too, for its files. */
  database: env.ORVELLIUM_DATABASE as string | undefined,
  /** Addresses of proxies in front of the server, which it believes when they say who asks. One on this machine is among them. */
  proxies: ['loopback', ...list(env.ORVELLIUM_PROXIES)],
  /** The build that this server runs from. */
  build,
  /** Where the build left the start page, the web edition and the signed archives. */
  pages: join(build, 'start'),
  web: join(build, 'web'),
  archives: resolve(env.ORVELLIUM_ARCHIVES || join(build, 'archives')),
  /** What the build signs updates with. */
  updateKey: join(project, 'keys', 'update.pem'),
  origins,
  /** Institutes' own sites, as origins, whose pages may hold the portal in a frame. */
  portalSites: originsIn(env.ORVELLIUM_PORTAL_SITES),
  /** User ids that sign in on the site of any institute. */
  portalGuests: list(env.ORVELLIUM_PORTAL_GUESTS),
  /** The domain above all hosts, where the servers are spread: whoever has signed in at one is known to the others. */
  domain: env.ORVELLIUM_DOMAIN?.replace(/^\.*/, '.'),
  /** A page that shows office files and others from an address, for the web edition. */
  viewer: env.ORVELLIUM_VIEWER || '',
  /** Host labels of the file server and the box server, as accounts carry them. */
  fileServer: env.ORVELLIUM_FILE_SERVER || hostOf(origins[0]),
  boxServer: env.ORVELLIUM_BOX_SERVER || hostOf(origins[0]),
  /** Where the public video site tells what a video is called, in the form of oEmbed. */
  videoSite: env.ORVELLIUM_VIDEO_SITE || 'https://www.youtube.com/oembed',
  /** Hosts of the push services that browsers use, each with those below it: nothing else is called for a phone. */
  pushServices: list(
    env.ORVELLIUM_PUSH_SERVICES || 'fcm.googleapis.com, push.services.mozilla.com, push.apple.com, notify.windows.com',
  ),
  /** Gigabytes of files that one student may keep; a member of the staff fifty times as many. */
  storage: Number(env.ORVELLIUM_STORAGE || 1),
  /** How many exam papers open in one second; whoever comes later waits in a queue. */
  examOpenings: Number(env.ORVELLIUM_EXAM_OPENINGS || 50),
  /**
   * The call that sends an SMS: {to} and {text} stand for number and text in its address and body. With a body it is a
   * POST. Some gateways say "200" whatever happened: then `answer` is what stands in the answer when all went well.
   */
  sms: {
    url: env.ORVELLIUM_SMS_URL || '',
    body: env.ORVELLIUM_SMS_BODY || '',
    headers: (env.ORVELLIUM_SMS_HEADERS || '').split('|').filter(Boolean),
    answer: env.ORVELLIUM_SMS_ANSWER || '',
  },
  /** A mail server, as "smtps://user:password@host", and whom its mail comes from. */
  mail: { server: env.ORVELLIUM_MAIL_SERVER || '', from: env.ORVELLIUM_MAIL_FROM || '' },
  /** A module that takes payments, see `bank.ts`. */
  bank: env.ORVELLIUM_BANK && resolve(env.ORVELLIUM_BANK),
  /** Who signs in at the portal from the workbench: user id and password, joined by a colon. */
  testAccount: env.ORVELLIUM_TEST_ACCOUNT || '',
  /** The demo institutes, with their outbox and clock and a page that stands in for the bank. */
  demo: isDemo,
  /** What every phone is told of this deployment. */
  deployment: {
    edition: env.ORVELLIUM_EDITION || '',
    help: {
      phones: list(orInDemo(env.ORVELLIUM_HELP_PHONES, '+91 00000 00001, +91 00000 00002')),
      mail: orInDemo(env.ORVELLIUM_HELP_MAIL, 'help@example.org'),
      place: orInDemo(env.ORVELLIUM_HELP_PLACE, 'Orvellium, 1 Example Road, Pune'),
    },
    store: env.ORVELLIUM_STORE || '',
    trial: trialNumber && trialCode ? { number: trialNumber, code: trialCode } : null,
  } satisfies Deployment as Deployment,
};

const isWeb = (text: string) => /^https?:/i.test(text) && URL.canParse(text);
const isMailServer = (text: string) => /^smtps?:/i.test(text) && URL.canParse(text);

/** Why a server with these settings would not do its work, in words for whoever sets them. */
export function faultsOf(set: typeof settings) {
  const { demo, domain, viewer, origins, sms, mail, port, storage, bank } = set;
  const faults: string[] = [];
  const need = (isGood: unknown, fault: string) => isGood || faults.push(fault);
  need(Number.isInteger(port) && port >= 0 && port < 65_536, 'PORT is a number below 65536.');
  need(storage > 0, 'ORVELLIUM_STORAGE is a number of gigabytes.');
  need(set.examOpenings > 0, 'ORVELLIUM_EXAM_OPENINGS is a number.');
  for (const proxy of set.proxies.slice(1)) {
    need(
      isIP(proxy.replace(/\/.*/, '')) || /^(link|unique)local$/.test(proxy),
      `ORVELLIUM_PROXIES has "${proxy}", which is no IP address.`,
    );
  }
  for (const [name, sites] of [
    ['ORVELLIUM_ORIGINS', origins],
    ['ORVELLIUM_PORTAL_SITES', set.portalSites],
  ] as const) {
    for (const origin of sites) {
      need(
        URL.canParse(origin) && new URL(origin).origin === origin,
        `${name} has "${origin}", which is no address as "https://app.example.org".`,
      );
    }
  }
  need(
    !domain || origins.every(origin => `.${hostOf(origin)}`.endsWith(domain)),
    'ORVELLIUM_DOMAIN is no part of every address in ORVELLIUM_ORIGINS: nobody could sign in there.',
  );
  need(!viewer || isWeb(viewer), 'ORVELLIUM_VIEWER is no address.');
  const { store, trial } = set.deployment;
  need(!store || isWeb(store), 'ORVELLIUM_STORE is no address.');
  need(trial || !env.ORVELLIUM_TRIAL, 'ORVELLIUM_TRIAL is a number and its password, as "9999990000:1234".');
  if (demo) return faults;
  need(
    origins.length,
    'ORVELLIUM_ORIGINS is missing: the address where people open the app, as "https://app.example.org".',
  );
  need(
    sms.url,
    'ORVELLIUM_SMS_URL is missing: the address of the gateway that sends SMS. Nobody could sign in without.',
  );
  const pattern = sms.url + sms.body;
  need(
    !sms.url || (isWeb(sms.url) && pattern.includes('{to}') && pattern.includes('{text}')),
    'ORVELLIUM_SMS_URL is an address, and it or ORVELLIUM_SMS_BODY names {to} and {text}.',
  );
  for (const header of sms.headers) {
    need(
      /^[\w-]+:./.test(header),
      'ORVELLIUM_SMS_HEADERS has a header without a name and ":", as "Authorization: ...".',
    );
  }
  need(
    !mail.server || isMailServer(mail.server),
    'ORVELLIUM_MAIL_SERVER is no address as "smtps://user:password@host".',
  );
  need(!mail.server === !mail.from, 'ORVELLIUM_MAIL_SERVER and ORVELLIUM_MAIL_FROM belong together: one is missing.');
  need(!bank || existsSync(bank), 'ORVELLIUM_BANK names no file.');
  return faults;
}
