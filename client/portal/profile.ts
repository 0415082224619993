/** "My Profile" of the portal: all that the institute knows of the person, who can change the photo. */
import { html } from 'lit-html';
import { uploadModules } from '../../contract/files.ts';
import { roles } from '../../contract/records.ts';
import { fellowService } from '../../contract/services/portal.ts';
import { serviceOf } from '../frame/server.ts';
import { account, isStudent } from '../frame/session.ts';
import { ask } from '../kit/ask.ts';
import { store } from '../kit/draw.ts';
import { go } from '../kit/screens.ts';
import { facts } from '../modules/activity/people/facts.ts';
import { portrait } from '../modules/activity/people/member.ts';
import { personFacts, townFacts } from './fellows.ts';

const server = serviceOf(fellowService);
function roleName() {
  if (account.role === roles.administrator) return 'Admin';
  return isStudent ? 'Student' : 'Employee';
}

const state = store({ photo: null as string | null });

export async function showProfile() {
  const reply = await ask(server.profile(), { cover: true });
  const own = reply?.people[0];
  if (!own) return;
  state.photo = own.photo;
  const about = {
    'User id': account.member,
    Branch: `${account.branchName} (${account.branch})`,
    Role: roleName(),
    ...(isStudent && { 'Class - Section': reply.place }),
    ...personFacts(own),
    ...townFacts(own, reply),
  };
  go({
    title: 'My Profile',
    look: 'people',
    view: () =>
      html`${portrait(
        { id: account.member, name: own.name, photo: state.photo },
        isStudent ? uploadModules.studentPhoto : uploadModules.staffPhoto,
        photo => {
          state.photo = photo;
        },
      )}<div class="card">${facts(about)}</div>`,
  });
}
