/** Puts a video into the feed, on the branch's own page or else on that of the whole institute. */
import { isMainPage, videoJoiner } from '../../../../contract/services/community.ts';
import type { LibraryVideo } from '../../../../contract/services/videos.ts';
import { say } from '../../../kit/messages.ts';
import { addressOf } from '../../../kit/videos.ts';
import { unwritten } from '../../../remote/client.ts';
import { sendPost } from '../compose.ts';
import { state } from '../records.ts';
import { isInstitutePage, isListed } from '../rights.ts';
import { moduleTexts } from '../texts.ts';

export async function share({ title, video, picture }: LibraryVideo) {
  const activePages = state.pages.filter(page => page.active && isListed(page));
  const branchPage = activePages.find(page => isMainPage(page) && !isInstitutePage(page));
  const page = branchPage ?? activePages.find(isInstitutePage);
  if (!page) return say(moduleTexts.pageGone);
  const text = [title, addressOf(video), picture].join(videoJoiner);
  if (await sendPost({ pages: [page], text, everywhere: isInstitutePage(page) }, unwritten)) say('Posted Successfully');
}
