/** What the server says of itself, as the device keeps it. */
import type { Deployment } from '../../contract/deployment.ts';
import * as keys from './keys.ts';
import { storage } from './storage.ts';

export const readDeployment = () => storage.read<Deployment>(keys.deployment);

/** Asks the server again; answers nothing where it can't be reached. */
export async function fetchDeployment(server: string) {
  const answer = await fetch(`${server}/deployment.json`).catch(() => undefined);
  if (!answer?.ok) return undefined;
  const before = readDeployment()?.edition ?? '';
  const deployment = (await answer.json()) as Deployment;
  storage.write(keys.deployment, deployment);
  // The pages read it before anything else, so it counts for those that open from now on.
  if (deployment.edition !== before) storage.set(keys.edition, deployment.edition);
  return deployment;
}
