/** What the app's pages may load, whether the device serves them or the server. */
import { playerSite } from './video-links.ts';

/** Scripts within a page run only when it names their hashes; sites of others show it in a frame only by their name. */
export const pagePolicy = (hashes = '', sites: readonly string[] = []) =>
  [
    "default-src 'self'",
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
