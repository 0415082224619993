/** The folders of the drive and what is put into them. How people read the drive is in `feed.ts`. */
import { as, method, service } from '../service.ts';

/** `access`: "A" everybody, "T" staff, "S" students of the chosen classes, "F" who made it. */
export const driveService = service('dwrCoachingOVService', {
  /** `xl`: the id by which the folder is opened. */
  saveFolder: method('mnMnu_32', '$bid name access classes:class[] $otype', {
    lastInsertId: as<number>(),
    xl: as<string>(),
  }),
  /** `changed`: the fields that were changed, so that two who edit a folder lose nothing. */
  updateFolderName: method('mnMnu_32', 'name access classes:class[] id:folder $otype changed?'),
  /** The one folder, and its classes joined by ",". */
  getFldData: method('mnMnu_32', 'id:folder $otype', { schRes: '_ name _ _ access', subLst: 'classes' }),
  addFiles: method('mnMnu_32', 'id:folder ids[] names[] files $eovid $otype'),
});
