/**
 * Writes the signed archives from which devices install and update the app. Each archive has a stamp, the time of its
 * build. A module whose files have not changed keeps its stamp, so devices don't download it again.
 */
import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { zipSync } from 'fflate';

const keyFile = 'keys/update.pem';
/** The private key is made on the first build and is never committed. */
function signingKey() {
  if (!existsSync(keyFile)) {
    mkdirSync('keys', { recursive: true });
    const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
    writeFileSync(keyFile, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 });
  }
  return createPrivateKey(readFileSync(keyFile));
}
export const publicKey = () => createPublicKey(signingKey()).export({ type: 'spki', format: 'der' }).toString('base64');

/** The contents of all files in a folder and its subfolders, by their paths below the folder. */
export function filesIn(folder: string, prefix = ''): Record<string, Buffer> {
  const files: Record<string, Buffer> = {};
  for (const name of readdirSync(folder).sort()) {
    const path = join(folder, name);
    if (statSync(path).isDirectory()) Object.assign(files, filesIn(path, `${prefix}${name}/`));
    else files[prefix + name] = readFileSync(path);
  }
  return files;
}

/** Writes a zip archive, and its signature in a second file with the ending ".sig". */
export function writeArchive(path: string, files: Record<string, Uint8Array>) {
  // With a fixed date for the files in it, the archive has the same bytes whenever it is built from the same files.
  const zip = zipSync(files, { level: 6, mtime: new Date(2020, 0, 1) });
  writeFileSync(path, zip);
  signArchive(path);
}
function signArchive(path: string) {
  // Browsers verify only signatures in this format; Node.js would write another one.
  const signature = sign('sha256', readFileSync(path), { key: signingKey(), dsaEncoding: 'ieee-p1363' });
  writeFileSync(`${path}.sig`, signature);
}

/**
 * Writes an archive for each module and one with the whole app into the folder `target`, where the archives of the last
 * build may still be. `modules` has the folder of each module in `root`, by the name that devices ask for:
 * `{ Activity: 'notification' }`.
 */
export function writeArchives(root: string, target: string, modules: Record<string, string>) {
  mkdirSync(target, { recursive: true });
  const stampFile = join(target, 'stamps.json');
  const stampsBefore = existsSync(stampFile) ? JSON.parse(readFileSync(stampFile, 'utf8')) : {};
  const stamps: Record<string, { hash: string; stamp: number }> = {};
  const newestBefore = Math.max(0, ...Object.values<{ stamp: number }>(stampsBefore).map(({ stamp }) => stamp));
  // Devices only load archives with a later stamp, so a new stamp has to be later even if this computer's clock is
  // slow.
  const newStamp = Math.max(Math.floor(Date.now() / 1000), newestBefore + 1);

  for (const [name, folder] of Object.entries(modules)) {
    const files = filesIn(join(root, folder));
    const fileHash = createHash('sha256');
    for (const [path, data] of Object.entries(files)) fileHash.update(`${path}\n${data.length}\n`).update(data);
    const hash = fileHash.digest('hex');
    const archivePath = (stamp: number) => join(target, `${name}-${stamp}.zip`);
    const lastBuild = stampsBefore[name];
    if (lastBuild?.hash === hash && existsSync(archivePath(lastBuild.stamp))) {
      stamps[name] = lastBuild;
      // Since the last build, somebody may have brought the key back from a backup. Phones refuse what another key signed.
      signArchive(archivePath(lastBuild.stamp));
      continue;
    }
    writeArchive(archivePath(newStamp), files);
    stamps[name] = { hash, stamp: newStamp };
    if (lastBuild) {
      for (const ending of ['', '.sig']) rmSync(archivePath(lastBuild.stamp) + ending, { force: true });
    }
  }

  // New devices ask for the whole app by this name, which never changes.
  writeArchive(join(target, 'update_25-03-2023.zip'), filesIn(root));
  // The server tells this stamp to devices that install the whole app.
  writeFileSync(join(target, 'stamp'), String(Math.max(...Object.values(stamps).map(({ stamp }) => stamp))));
  writeFileSync(stampFile, JSON.stringify(stamps));
}
