/** Shows students of primary classes their worksheets below the list of groups. Nobody else loads that code. */
import { isStudent } from '../../frame/session.ts';
import { redraw } from '../../kit/draw.ts';
import { state } from './state.ts';

const isInPrimaryClass = () => state.groups.some(({ primary }) => primary);
let worksheets: typeof import('./tools/own-worksheets.ts') | undefined;
export async function loadBelowGroups() {
  if (!isStudent || !isInPrimaryClass()) return;
  worksheets ??= await import('./tools/own-worksheets.ts');
  await worksheets.loadOwnWorksheets();
  redraw();
}
export const belowGroups = () => (worksheets && isInPrimaryClass() ? worksheets.ownWorksheets() : '');
