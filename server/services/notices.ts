/** Notices for everybody in a branch, for its staff or for its students. */
import { readStoredList, toRowList } from '../../contract/attachments.ts';
import { noticeService } from '../../contract/services/notices.ts';
import { wireTime } from '../domain/clock.ts';
import { missingFile, ownFiles } from '../domain/files.ts';
import { addNotice, countNotices, noticesOf, setOnWebsite } from '../domain/notices.ts';
import { nothingWritten, tooManyFiles } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const mostFiles = 10;

serve(noticeService, {
  addNotice(caller, { text, audience, files: fileList, website }) {
    const files = readStoredList(fileList);
    if (!text.trim() && !files.length) return nothingWritten;
    if (files.length > mostFiles) return tooManyFiles;
    const areAllOwn = ownFiles(caller, fileList) !== undefined;
    if (!areAllOwn) return missingFile;
    addNotice(caller, { text, files, audience, website });
    return {};
  },
  count: caller => ({ count: countNotices(caller) }),
  notices: (caller, page) => ({
    rows: noticesOf(caller, page).map(({ id, text, author, time, website, files }) => ({
      id: String(id),
      text,
      author,
      date: wireTime(time),
      website,
      files: toRowList(readStoredList(files)) || null,
    })),
  }),
  showOnWebsite(_, { website, notice }) {
    setOnWebsite(notice, website);
    return {};
  },
});
