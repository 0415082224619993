/** The texts of the Share page. */
import { communityCodes } from '../../../contract/codes.ts';
import { textTable } from '../../kit/messages.ts';

const table = textTable(communityCodes, {
  noCourse: 'At least one course must be selected',
  nothingToPost: 'Nothing to post',
  postGone: 'Post no longer available',
  noAudience: 'Please select apllicable for',
  tooManyFiles: 'Maximum 15 attachments allowed',
  pageGone: 'This page is no longer there.',
  noDetails: 'Error Fetching Details',
});
/** What the page itself says, and what the server's codes mean on it. */
export const { texts: moduleTexts, codes: messages } = table;
