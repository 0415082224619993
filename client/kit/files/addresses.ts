/**
 * Where files are on the file server. Their ids come in texts that other people wrote: only a well-formed one becomes
 * part of an address, any other leads to no file.
 */
import { isFileId } from '../../../contract/files.ts';

const safe = (id: string) => (isFileId(id) ? id : 'none');

export const fileAddress = (id: string) => `${window.getFileServer(id)}/download/${safe(id)}`;
export const previewAddress = (id: string) => `${window.OVConfig.fs}thumbnail/${safe(id)}`;
export const removalAddress = (id: string) => `${window.OVConfig.fs}RemoveFile/${safe(id)}`;
/** Answers how many bytes of an upload have reached the server. */
export const arrivalAddress = (tryName: string) => `${window.OVConfig.fs}arriving/${tryName}`;
/** The small picture of a person, on the file server that its id names. */
export const portraitAddress = (id: string) => `${window.getFileServer(id)}/thumbnail/${safe(id)}`;
