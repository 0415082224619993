/** The operator's settings, such as the helpline: the device fetches them from the server and keeps a copy. */
import type { Deployment } from '../../contract/deployment.ts';
import * as keys from './keys.ts';
import { storage } from './storage.ts';

export const readDeployment = () => storage.read<Deployment>(keys.deployment);

/** Fetches the settings and stores them. Returns undefined when the server can't be reached. */
export async function fetchDeployment(server: string) {
  const answer = await fetch(`${server}/deployment.json`).catch(() => undefined);
  if (!answer?.ok) return undefined;
  const serversEditionBefore = readDeployment()?.edition ?? '';
  const deployment = (await answer.json()) as Deployment;
  storage.write(keys.deployment, deployment);
  // The app shows the edition under `keys.edition`. An app that was built for one institute stores its own there, and
  // keeps it until the server's setting changes.
  if (deployment.edition !== serversEditionBefore) storage.writeText(keys.edition, deployment.edition);
  return deployment;
}
