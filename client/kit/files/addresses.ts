/**
 * The addresses of files on the file server. File ids come in texts that other people wrote, so only a well-formed id
 * becomes part of an address. For any other id the address leads to no file.
 *
 * `OVConfig.fs` is the file server of the open account. `getFileServer` finds the server of any file by the beginning of
 * the file's id.
 */
import { isFileId } from '../../../contract/files.ts';

const safeId = (id: string) => (isFileId(id) ? id : 'none');

export const fileAddress = (id: string) => `${window.getFileServer(id)}/download/${safeId(id)}`;
export const previewAddress = (id: string) => `${window.OVConfig.fs}thumbnail/${safeId(id)}`;
export const removalAddress = (id: string) => `${window.OVConfig.fs}RemoveFile/${safeId(id)}`;
/** The address that answers how many bytes of an upload have arrived. Each try of an upload has an id of its own. */
export const arrivalAddress = (tryId: string) => `${window.OVConfig.fs}arriving/${tryId}`;
/** The preview of a person's photo. It works before an account is open too, in the list of accounts. */
export const portraitAddress = (id: string) => `${window.getFileServer(id)}/thumbnail/${safeId(id)}`;
