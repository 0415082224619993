/** How calls differ from page to page, and in kinds that no page has. Each kind can be tried with two calls in one request. */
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

interface Kind {
  name: string;
  policy: Policy;
  /** In place of the one that the policy names. */
  server?: string;
  /** Every failure stands on the screen as a message, beside what the table says. */
  tells?: boolean;
}
const { module, start } = policies;
const kinds: Kind[] = [
  ...Object.entries(policies).map(([name, policy]) => ({ name, policy })),
  { name: 'development', policy: { ...module, markup: false } },
  {
    name: 'folder',
    policy: { ...module, credentials: false, markup: false, refusesRepeats: false, bar: 'heading' },
    tells: true,
  },
  { name: 'same origin', policy: start, server: '', tells: true },
];

const state = store({ ends: {} as Record<string, string> });
async function call({ name, policy, server = window.OVConfig[policy.server] ?? '', tells }: Kind) {
  const began = performance.now();
  const remote = createRemote(server, policy, chrome, connection);
  const ask = (both: Remote) => {
    const { contacts, news } = connect(communityService, both, context);
    return Promise.all([contacts(), news({ newest: '0' })]);
  };
  const both = inOneRequest(remote, ask, { effect: 'reads' });
  const end = await both.then(
    () => `Answered in ${Math.round(performance.now() - began)} ms`,
    ({ message }: Error) => {
      if (tells) chrome.showError(message || 'A server error has occurred.');
      return message || 'Refused';
    },
  );
  state.ends = { ...state.ends, [name]: end };
}

const yes = (is: boolean) => (is ? 'Yes' : 'No');
export const showCalls = () =>
  go({
    title: 'Calls',
    look: 'workbench',
    view: () =>
      recordTable(kinds, {
        Page: ({ name }) => name,
        Server: ({ policy, server }) => (server === '' ? 'its own' : policy.server),
        Cookies: ({ policy }) => yes(policy.credentials),
        'Texts as markup': ({ policy }) => yes(policy.markup),
        'Tells when offline': ({ policy }) => yes(policy.tellsOffline),
        'Refuses repeats': ({ policy }) => yes(policy.refusesRepeats),
        'Progress bar': ({ policy }) => policy.bar,
        'Longest wait': ({ policy }) => `${policy.timeout / 1000} s`,
        '': kind => html`<button class="chip" aria-label="Call: ${kind.name}" @click=${() => call(kind)}>Call</button>
          ${state.ends[kind.name]}`,
      }),
  });
