/** The page's calls to the server of its account. */
import type { Service } from '../../contract/service.ts';
import { connect } from '../remote/client.ts';
import { type Policy, policies } from '../remote/policy.ts';
import { createRemote, type Surroundings } from '../remote/remote.ts';
import { context } from './session.ts';
import { shell, tell } from './shell.ts';

const surroundings: Surroundings = {
  startOperation: top => tell('startOperation', top),
  endOperation: () => tell('endOperation'),
  getIgnorePrg: () => shell.getIgnorePrg?.() ?? false,
  unsetIgnorePrg: () => tell('unsetIgnorePrg'),
  showNoInternet: () => tell('showNoInternet'),
  hideNoInternet: () => tell('hideNoInternet'),
  reopen: () => shell.reopen?.(),
};
/** A page without a shell counts as online. */
export const connection = shell.connection ?? { online: true, check: async () => true };

export const remoteOf = (policy: Policy) =>
  createRemote(window.OVConfig[policy.server] ?? '', policy, surroundings, connection);
export const remote = remoteOf(policies.module);

/** A service with its methods as functions. `overrides` replaces values of the page's `context` in all its calls. */
export const serviceOf = <M>(service: Service<M>, overrides: ReturnType<typeof context> = {}) =>
  connect(service, remote, () => ({ ...context(), ...overrides }));
