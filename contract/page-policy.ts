/** The content security policy of the app's pages: what they may load, and who may show them in a frame. */
import { playerSite } from './video-links.ts';

/**
 * `hashes` has " 'sha256-...'", with the space before it, for each inline script of the page: no other inline script
 * runs. `sites` are the other websites that may show the page in a frame.
 */
export const pagePolicy = (hashes = '', sites: readonly string[] = []) =>
  [
    "default-src 'self'",
    // The local database is WebAssembly.
    `script-src 'self' 'wasm-unsafe-eval'${hashes}`,
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: http: https:",
    "media-src 'self' blob: http: https:",
    `frame-src 'self' tel: mailto: ${playerSite}`,
    "connect-src 'self' blob: http: https:",
    ["frame-ancestors 'self'", ...sites].join(' '),
    "object-src 'none'",
    "base-uri 'self'",
  ].join('; ');
