/** The sections of the institute's website that staff edit in a single form, such as "Contact Us". */
import { html } from 'lit-html';
import { readStoredList, toFileText } from '../../../contract/attachments.ts';
import { beginningOf } from '../../../contract/beginning.ts';
import { joinName, splitFileName } from '../../../contract/files.ts';
import { text } from '../../../contract/rules.ts';
import { seenFile } from '../../../contract/services/website.ts';
import { showAttachments } from '../../kit/attachments.ts';
import { store } from '../../kit/draw.ts';
import { createForm } from '../../kit/form.ts';
import { texts } from '../../kit/messages.ts';
import { askSure } from '../../kit/screens.ts';
import { upload } from '../../kit/upload.ts';
import { formSection } from './form-section.ts';
import { module, pictureButton, unreadyText } from './pictures.ts';
import { save, server } from './server.ts';

export const openContact = formSection('contact', {
  title: 'Contact Us',
  read: async () => (await server.contact()).contact[0] ?? {},
  // `other` is a second mail address, which this form doesn't have. An empty text leaves the stored address as it is.
  save: values => server.saveContact({ ...values, other: '' }),
});
export const openSocial = formSection('social', {
  title: 'Social Links',
  read: async () => (await server.socialPages()).pages[0] ?? {},
  save: server.saveSocialPages,
});

const aboutSection = (name: 'about' | 'aim' | 'mission' | 'vision', title: string) =>
  formSection(name, {
    title,
    read: async () => ({ text: (await server.about()).texts[0]![name] }),
    save: values => server.saveText({ ...values, section: name }),
    samplesFor: () => name,
  });
export const openAbout = aboutSection('about', 'About Us');
export const openAim = aboutSection('aim', 'Aim');
export const openMission = aboutSection('mission', 'Mission');
export const openVision = aboutSection('vision', 'Vision');

/** The website has room for two messages of the principal, each with a picture. */
function messageSection(number: 1 | 2) {
  const section = `message${number}` as const;
  const state = store({ files: null as string | null });
  return formSection(section, {
    title: `Message ${number}`,
    async read() {
      const stored = (await server.messages()).messages[number - 1]!;
      state.files = stored.files;
      return stored;
    },
    save: values => server.saveMessage({ ...values, section }),
    samplesFor: () => section,
    belowFields: saveTexts =>
      pictureButton({
        label: 'Picture',
        saveTexts,
        picture: state.files,
        savePicture: picture => server.saveMessagePicture({ picture, section, seen: seenFile(state.files) }),
        onSaved: picture => {
          state.files = picture;
        },
      }),
  });
}
export const openMessage1 = messageSection(1);
export const openMessage2 = messageSection(2);

/** The admission form that parents can download, as a stored list of one file. */
const admission = store({ files: null as string | null });
const longestFileName = 60;
const fileNameForm = createForm([{ name: 'name', label: 'Enter File Name', rule: text(1, longestFileName) }]);
/** Before the file is saved, the office can give it another name. */
const uploadAdmissionForm = (saveTexts: () => Promise<void>) =>
  upload('document', {
    module,
    unreadyText,
    form: fileNameForm,
    picked: ({ name }) => fileNameForm.fill({ name: beginningOf(splitFileName(name).name, longestFileName) }),
    async save(file) {
      const name = joinName(fileNameForm.read().name, splitFileName(file.name).extension);
      const files = toFileText({ ...file, name });
      if (!(await save(server.saveAdmissionFile({ file: files, seen: seenFile(admission.files) })))) return false;
      admission.files = files;
      // People who tap "Save" for the file expect that the texts beside it are saved too.
      await saveTexts();
      return true;
    },
  });
async function deleteAdmissionForm() {
  if (!(await askSure('Delete: 1 file', { danger: true }))) return;
  if (await save(server.saveAdmissionFile({ file: '', seen: seenFile(admission.files) }), texts.deleted))
    admission.files = null;
}
/** The texts that the form starts with in a school that has not written any. */
const firstTexts = {
  requirements:
    'Birth certificate, two recent photographs, the report card of the last class and the transfer certificate. Please bring the originals; we copy them and give them back at once.',
  content:
    'Admission is open all year as long as there are places. Visit us on any working day, look around, and take the form with you. We answer within a week.',
};
export const openAdmission = formSection('admission', {
  title: 'Admission',
  async read() {
    const stored = (await server.admission()).admission[0];
    admission.files = stored?.files ?? null;
    return stored?.content ? stored : firstTexts;
  },
  save: server.saveAdmission,
  belowFields: saveTexts =>
    html`<div class="file-place">${
      admission.files
        ? html`${showAttachments(readStoredList(admission.files))}
          <button type="button" class="main soft" @click=${deleteAdmissionForm}>Delete File</button>`
        : ''
    }<button type="button" class="main soft" @click=${() => uploadAdmissionForm(saveTexts)}>Upload File</button></div>`,
});
