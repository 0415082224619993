/**
 * Lists the policies for calls to the server: one for each kind of page, and three more that only this screen tries. The
 * button of a row sends two calls in one request with its policy, and shows how the request ended.
 */
import { html } from 'lit-html';
import { communityService } from '../../contract/services/community.ts';
import { context } from '../frame/session.ts';
import { store } from '../kit/draw.ts';
import { recordTable } from '../kit/record-table.ts';
import { go } from '../kit/screens.ts';
import { connect } from '../remote/client.ts';
import { inOneRequest } from '../remote/one-request.ts';
import { type Policy, policies } from '../remote/policy.ts';
import { createRemote, type Remote } from '../remote/remote.ts';
import { connection } from '../shell/alone.ts';
import * as chrome from '../shell/chrome.ts';

interface PolicyRow {
  name: string;
  policy: Policy;
  /** The server's address, if it isn't the one that the policy names. An empty address is this page's own server. */
  server?: string;
  /** Shows a failure as a message too, not only in the table. */
  showsFailure?: boolean;
}
const { module, start } = policies;
const policyRows: PolicyRow[] = [
  ...Object.entries(policies).map(([name, policy]) => ({ name, policy })),
  // The policies that only this screen tries.
  { name: 'texts without markup', policy: { ...module, escapesHtml: false } },
  {
    name: 'without cookies',
    policy: { ...module, credentials: false, escapesHtml: false, refusesRepeats: false, bar: 'heading' },
    showsFailure: true,
  },
  { name: 'own server', policy: start, server: '', showsFailure: true },
];

/** How the last request with each policy ended, by the name of its row. */
const state = store({ results: {} as Record<string, string> });
async function tryPolicy({ name, policy, server, showsFailure }: PolicyRow) {
  const startedAt = performance.now();
  const address = server ?? window.OVConfig[policy.server] ?? '';
  const remote = createRemote(address, policy, chrome, connection);
  const startCalls = (sharedRemote: Remote) => {
    const { ownDetails, news } = connect(communityService, sharedRemote, context);
    // With "0" the server sends the latest news, as to a phone that has none yet.
    return Promise.all([ownDetails(), news({ newest: '0' })]);
  };
  const result = await inOneRequest(remote, startCalls, { effect: 'reads' }).then(
    () => `Answered in ${Math.round(performance.now() - startedAt)} ms`,
    ({ message }: Error) => {
      if (showsFailure) chrome.showToast(message || 'A server error has occurred.');
      return message || 'Refused';
    },
  );
  state.results = { ...state.results, [name]: result };
}

const yesOrNo = (value: boolean) => (value ? 'Yes' : 'No');
export const showCalls = () =>
  go({
    title: 'Calls',
    cssClass: 'workbench',
    view: () =>
      recordTable(policyRows, {
        Page: ({ name }) => name,
        Server: ({ policy, server }) => (server === '' ? 'its own' : policy.server),
        Cookies: ({ policy }) => yesOrNo(policy.credentials),
        'Texts as markup': ({ policy }) => yesOrNo(policy.escapesHtml),
        'Tells when offline': ({ policy }) => yesOrNo(policy.tellsOffline),
        'Refuses repeats': ({ policy }) => yesOrNo(policy.refusesRepeats),
        'Progress bar': ({ policy }) => policy.bar,
        'Longest wait': ({ policy }) => `${policy.timeout / 1000} s`,
        '': row => html`<button class="chip" aria-label="Call: ${row.name}" @click=${() => tryPolicy(row)}>Call</button>
          ${state.results[row.name]}`,
      }),
  });
