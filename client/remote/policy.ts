/** How calls to the server differ between the kinds of pages. */

export interface Policy {
  /** The setting in `window.OVConfig` that has the server's address. */
  server: 'box_server' | 'account' | 'website';
  /** Whether the browser sends the server's cookies. */
  credentials: boolean;
  /** Whether texts are sent and received as escaped HTML: "A &amp; B". */
  escapesHtml: boolean;
  /** Whether a call fails at once, with a message, while the server can't be reached. */
  tellsOffline: boolean;
  /** Whether a writing call is refused when the same call was made less than two seconds ago, as after a double tap. */
  refusesRepeats: boolean;
  /** Where the progress bar runs: below the heading. With "page", it runs at the top of pages that have no heading. */
  bar: 'heading' | 'page' | 'none';
  /** Milliseconds after which a call has failed. */
  timeout: number;
}

const module: Policy = {
  server: 'box_server',
  credentials: true,
  escapesHtml: true,
  tellsOffline: true,
  refusesRepeats: true,
  bar: 'page',
  timeout: 120_000,
};

export const policies = {
  module,
  shell: { ...module, server: 'account', escapesHtml: false, refusesRepeats: false, bar: 'heading', timeout: 180_000 },
  start: {
    ...module,
    server: 'account',
    credentials: false,
    escapesHtml: false,
    tellsOffline: false,
    refusesRepeats: false,
    bar: 'none',
  },
  website: { ...module, server: 'website', escapesHtml: false },
} satisfies Record<string, Policy>;
