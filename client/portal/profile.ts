/** "My Profile" of the portal: what the institute knows about the person. Only the photo can be changed here. */
import { html } from 'lit-html';
import { uploadModules } from '../../contract/files.ts';
import { roles } from '../../contract/records.ts';
import { portalPeopleService } from '../../contract/services/portal.ts';
import { serviceOf } from '../frame/server.ts';
import { account, isStudent } from '../frame/session.ts';
import { ask } from '../kit/ask.ts';
import { store } from '../kit/draw.ts';
import { go } from '../kit/screens.ts';
import { facts } from '../modules/activity/people/facts.ts';
import { portrait } from '../modules/activity/people/member.ts';
import { personFacts, townFacts } from './fellows.ts';

const server = serviceOf(portalPeopleService);
function roleName() {
  if (account.role === roles.administrator) return 'Admin';
  return isStudent ? 'Student' : 'Employee';
}

const state = store({ photo: null as string | null });

export async function showProfile() {
  const reply = await ask(server.profile(), { coversPage: true });
  const person = reply?.people[0];
  if (!person) return;
  state.photo = person.photo;
  const values = {
    'User id': account.member,
    Branch: `${account.branchName} (${account.branch})`,
    Role: roleName(),
    ...(isStudent && { 'Class - Section': reply.place }),
    ...personFacts(person),
    ...townFacts(person, reply),
  };
  go({
    title: 'My Profile',
    cssClass: 'people',
    view: () =>
      html`${portrait(
        { id: account.member, name: person.name, photo: state.photo },
        isStudent ? uploadModules.studentPhoto : uploadModules.staffPhoto,
        photo => {
          state.photo = photo;
        },
      )}<div class="card">${facts(values)}</div>`,
  });
}
