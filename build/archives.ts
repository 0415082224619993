/** Signed archives of the built app. A module whose files did not change keeps its stamp, and nobody fetches it again. */
import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { zipSync } from 'fflate';

const keyFile = 'keys/update.pem';
/** The key pair of this checkout: made on the first build, never committed. */
function signingKey() {
  if (!existsSync(keyFile)) {
    mkdirSync('keys', { recursive: true });
    const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
    writeFileSync(keyFile, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 });
  }
  return createPrivateKey(readFileSync(keyFile));
}
export const publicKey = () => createPublicKey(signingKey()).export({ type: 'spki', format: 'der' }).toString('base64');

export function filesIn(folder: string, prefix = ''): Record<string, Uint8Array> {
  const found: Record<string, Uint8Array> = {};
  for (const name of readdirSync(folder).sort()) {
    const path = join(folder, name);
    if (statSync(path).isDirectory()) Object.assign(found, filesIn(path, `${prefix}${name}/`));
    else found[prefix + name] = readFileSync(path);
  }
  return found;
}

export function writeArchive(path: string, files: Record<string, Uint8Array>) {
  const zip = zipSync(files, { level: 6, mtime: new Date(2020, 0, 1) });
  writeFileSync(path, zip);
  writeFileSync(`${path}.sig`, sign('sha256', zip, { key: signingKey(), dsaEncoding: 'ieee-p1363' }));
}

/** `modules` maps names of the update service to folders below `root`. */
export function writeArchives(root: string, target: string, modules: Record<string, string>) {
  mkdirSync(target, { recursive: true });
  const stampFile = join(target, 'stamps.json');
  const before = existsSync(stampFile) ? JSON.parse(readFileSync(stampFile, 'utf8')) : {};
  const stamps: Record<string, { hash: string; stamp: number }> = {};
  const newest = Math.max(0, ...Object.values<{ stamp: number }>(before).map(({ stamp }) => stamp));
  const fresh = Math.max(Math.floor(Date.now() / 1000), newest + 1);

  for (const [name, folder] of Object.entries(modules)) {
    const files = filesIn(join(root, folder));
    const hash = createHash('sha256');
    for (const [path, data] of Object.entries(files)) hash.update(`${path}\n${data.length}\n`).update(data);
    const digest = hash.digest('hex');
    const archive = (stamp: number) => join(target, `${name}-${stamp}.zip`);
    const kept = before[name];
    if (kept?.hash === digest && existsSync(archive(kept.stamp))) {
      stamps[name] = kept;
      continue;
    }
    writeArchive(archive(fresh), files);
    stamps[name] = { hash: digest, stamp: fresh };
    if (kept) {
      for (const end of ['', '.sig']) rmSync(archive(kept.stamp) + end, { force: true });
    }
  }

  writeArchive(join(target, 'update_25-03-2023.zip'), filesIn(root));
  writeFileSync(join(target, 'stamp'), String(Math.max(...Object.values(stamps).map(({ stamp }) => stamp))));
  writeFileSync(stampFile, JSON.stringify(stamps));
}
