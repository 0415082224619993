/** The texts of the Share page. */
import { textTable } from '../../kit/messages.ts';

const table = textTable({
  noCourse: [25, 'At least one course must be selected'],
  nothingToPost: [26, 'Nothing to post'],
  postGone: [27, 'Post no longer available'],
  noAudience: [28, 'Please select apllicable for'],
  tooManyFiles: [29, 'Maximum 15 attachments allowed'],
  pageGone: [30, 'This page is no longer there.'],
  noDetails: [104, 'Error Fetching Details'],
});
/** What the page itself says, and what the server's codes mean on it. */
export const { texts: moduleTexts, codes: messages } = table;
