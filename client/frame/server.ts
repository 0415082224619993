/** The page's calls to the server of its account. */
import type { Service } from '../../contract/service.ts';
import { connect } from '../remote/client.ts';
import { type Policy, policies } from '../remote/policy.ts';
import { createRemote, type Surroundings } from '../remote/remote.ts';
import { context } from './session.ts';
import { shell, tell } from './shell.ts';

/** The shell's functions for running calls. "Prg" in their names is the progress bar. */
const surroundings: Surroundings = {
  startOperation: atTop => tell('startOperation', atTop),
  endOperation: () => tell('endOperation'),
  getIgnorePrg: () => shell.getIgnorePrg?.() ?? false,
  unsetIgnorePrg: () => tell('unsetIgnorePrg'),
  showNoInternet: () => tell('showNoInternet'),
  hideNoInternet: () => tell('hideNoInternet'),
  reopen: () => shell.reopen?.(),
};
/** A page without a shell counts as online. */
export const connection = shell.connection ?? { online: true, isAccountClosed: false, check: async () => true };

/** Sends calls in the way that the policy describes, for example to the server of the websites. */
export const remoteOf = (policy: Policy) =>
  createRemote(window.OVConfig[policy.server] ?? '', policy, surroundings, connection);
export const remote = remoteOf(policies.module);

/**
 * Makes a function of each method of a service. The functions take what they need to know of the open account from the
 * page's `context`. `overrides` replaces some of these values.
 */
export const serviceOf = <M>(service: Service<M>, overrides: ReturnType<typeof context> = {}) =>
  connect(service, remote, () => ({ ...context(), ...overrides }));
