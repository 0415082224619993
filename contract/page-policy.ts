/** The content security policy of the app's pages: what they may load, and who may show them in a frame. */
import { playerSite } from './video-links.ts';

interface Exceptions {
  /** The hashes of the inline scripts that may run, each as "'sha256-...'". */
  scriptHashes?: readonly string[];
  /** Other websites that may show the page in a frame. */
  framingSites?: readonly string[];
}
export const pagePolicy = ({ scriptHashes = [], framingSites = [] }: Exceptions = {}) =>
  [
    "default-src 'self'",
    // The local database is WebAssembly.
    ["script-src 'self' 'wasm-unsafe-eval'", ...scriptHashes].join(' '),
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: http: https:",
    "media-src 'self' blob: http: https:",
    // The modules' pages are frames, and people tap phone numbers and mail addresses in them.
    `frame-src 'self' tel: mailto: ${playerSite}`,
    "connect-src 'self' blob: http: https:",
    ["frame-ancestors 'self'", ...framingSites].join(' '),
    "object-src 'none'",
    "base-uri 'self'",
  ].join('; ');
