/** Writes and reads the topics of a record as one text: "id@@name", joined by "kq@ov". Without topics it is null. */
import { joiner } from './attachments.ts';

export interface TopicTag {
  id: string;
  name: string;
}
export const joinTopics = (topics: readonly TopicTag[]) =>
  topics.length ? topics.map(({ id, name }) => `${id}@@${name}`).join(joiner) : null;
export const readTopics = (text: string | null | undefined): TopicTag[] =>
  text
    ? text.split(joiner).map(entry => {
        // The name can contain "@@" itself.
        const [id = '', ...nameParts] = entry.split('@@');
        return { id, name: nameParts.join('@@') };
      })
    : [];
