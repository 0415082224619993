/** What leaves the app: links in the system's browser. */
import { device } from '../device/device.ts';

/** Encodes what an address may not hold, and leaves what is encoded already. */
const encoded = (address: string) => encodeURI(address.toWellFormed()).replace(/%25([\da-f]{2})/gi, '%$1');

/** Only addresses of the web, of mail and of the phone are opened; anything else is dropped. */
export function openBrowser(address: string) {
  if (/^(https?:|mailto:|tel:)/i.test(address.trim())) device.openOutside(encoded(address.trim()));
}
