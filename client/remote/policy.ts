/** How the calls of each kind of page differ. Everything else about a call is the same everywhere. */

export interface Policy {
  /** The server that answers, from the page's settings. */
  server: 'box_server' | 'account' | 'website';
  /** Send the server's cookies. */
  credentials: boolean;
  /** Texts travel as markup that shows them as they are, both ways. */
  markup: boolean;
  /** Without a connection a call is not sent, and the person is told. */
  tellsOffline: boolean;
  /** An equal writing call within two seconds is a second tap, not a second wish. */
  refusesRepeats: boolean;
  /** Where the progress bar runs: under the heading, at the top of a page without one, or nowhere. */
  bar: 'heading' | 'page' | 'none';
  /** Milliseconds after which a call has failed. */
  timeout: number;
}

const module: Policy = {
  server: 'box_server',
  credentials: true,
  markup: true,
  tellsOffline: true,
  refusesRepeats: true,
  bar: 'page',
  timeout: 120_000,
};

export const policies = {
  module,
  shell: { ...module, server: 'account', markup: false, refusesRepeats: false, bar: 'heading', timeout: 180_000 },
  start: {
    ...module,
    server: 'account',
    credentials: false,
    markup: false,
    tellsOffline: false,
    refusesRepeats: false,
    bar: 'none',
  },
  website: { ...module, server: 'website', markup: false },
} satisfies Record<string, Policy>;
