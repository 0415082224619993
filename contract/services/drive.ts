/** The folders of the drive and what is put into them. How people read the drive is in `feed.ts`. */
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

/** Who sees a folder: students of the chosen classes, say, or its owner alone. */
const access = 'access:everybody-A|staff-T|classes-S|owner-F';

export const driveService = service('dwrCoachingOVService', {
  /** `key`: the id by which the folder is opened. */
  addFolder: adds('saveFolder', 'drive', `$bid name:words50 ${access} classes:class[] $otype`, {
    id: as<number>('lastInsertId'),
    key: as<string>('xl'),
  }),
  /** `changed`: the fields that were changed, so that two who edit a folder lose nothing. */
  changeFolder: sets(
    'updateFolderName',
    'drive',
    `name:words50 ${access} classes:class[] folder:folder $otype changed?`,
  ),
  /** The one folder, and its classes joined by ",". */
  folder: reads('getFldData', 'drive', 'folder:folder $otype', {
    folders: `schRes: _ name _ _ ${access}`,
    classes: 'subLst: classes',
  }),
  addFiles: adds('addFiles', 'drive', 'folder:anyFolder ids[] names[] files $eovid $otype'),
  /** By who has put it there. */
  removeFile: takesBack('delFolder', 'drive', 'file:ownDriveFile $otype'),
});
