/** Opens links in the system's browser, outside the app. */
import { device } from '../device/device.ts';

/** Encodes the characters that an address can't have. Those that are encoded already stay as they are. */
const encoded = (address: string) => encodeURI(address.toWellFormed()).replace(/%25([\da-f]{2})/gi, '%$1');

/** Opens web pages, mail addresses and phone numbers. Any other address is ignored. */
export function openBrowser(address: string) {
  if (/^(https?:|mailto:|tel:)/i.test(address.trim())) device.openOutside(encoded(address.trim()));
}
