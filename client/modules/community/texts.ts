/** The texts of the Share page. They stay as people know them, even where a word is misspelt. */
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
/** `moduleTexts` are shown by the page itself. `textsByCode` has the text for each error code of the server. */
export const { texts: moduleTexts, byCode: textsByCode } = table;
