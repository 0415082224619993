/** What a deployment can set, read once from the environment. */
import { existsSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const env = process.env;

/** The project's folder, whether this file runs as it is or bundled into a build. */
const here = dirname(fileURLToPath(import.meta.url));
let project = here;
while (!existsSync(join(project, 'package.json'))) project = dirname(project);
/** A running server stays with its own build, whatever is built beside it. */
const build = existsSync(join(here, '..', 'start')) ? join(here, '..') : join(project, 'dist');

export const settings = {
  port: Number(env.PORT || 8080),
  host: env.HOST || 'localhost',
  /** Everything the server keeps: its database and the files of the people. */
  data: resolve(env.ORVELLIUM_DATA || join(project, 'data')),
  /** A PostgreSQL server, as "postgres://...", for several processes; they share the data folder too, for its files. */
  database: env.ORVELLIUM_DATABASE as string | undefined,
  /** Proxies in front of the server, as addresses: who asks is known from what they say. One on this machine always is. */
  proxies: ['loopback', ...(env.ORVELLIUM_PROXIES || '').split(',').filter(Boolean)],
  /** Where the build left the start page, the web edition and the signed archives. */
  pages: join(build, 'start'),
  web: join(build, 'web'),
  archives: resolve(env.ORVELLIUM_ARCHIVES || join(build, 'archives')),
  /** Pages of these origins may call; the server's own address always may. */
  origins: (env.ORVELLIUM_ORIGINS || '').split(',').filter(Boolean),
  /** Institutes' own sites, as origins, whose pages may hold the portal in a frame. */
  portalSites: (env.ORVELLIUM_PORTAL_SITES || '').split(',').filter(Boolean),
  /** User ids that sign in on the site of any institute. */
  portalGuests: (env.ORVELLIUM_PORTAL_GUESTS || '').split(',').filter(Boolean),
  /** Host labels of the file server and the box server, as accounts carry them. */
  fileServer: env.ORVELLIUM_FILE_SERVER || 'localhost',
  boxServer: env.ORVELLIUM_BOX_SERVER || 'localhost',
  /** Where the public video site tells what a video is called, in the form of oEmbed. */
  videoSite: env.ORVELLIUM_VIDEO_SITE || 'https://www.youtube.com/oembed',
  /** Gigabytes of files that one student may keep; a member of the staff fifty times as many. */
  storage: Number(env.ORVELLIUM_STORAGE || 1),
  /** How many exam papers open in one second; whoever comes later waits in a queue. */
  examOpenings: Number(env.ORVELLIUM_EXAM_OPENINGS || 50),
  /** The demo institute, with its outbox and its clock. A real deployment says ORVELLIUM_DEMO=no. */
  demo: env.ORVELLIUM_DEMO !== 'no',
};
