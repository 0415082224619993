/**
 * The database, as steps that each ran once on every server. A module keeps its tables in a file of its own and adds
 * its step at the end; a step that has landed is never changed. Times are milliseconds, days are texts "YYYY-MM-DD".
 */
import { chat, homework } from './chat.ts';
import { community } from './community.ts';
import { feed } from './feed.ts';
import { files } from './files.ts';
import { ground } from './ground.ts';
import { office } from './office.ts';

export const steps: string[] = [ground, chat, feed, community, files, office, homework];
