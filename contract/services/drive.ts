/** Changes to the drive: its folders and their files. Reading the drive is part of `feed.ts`. */
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

/** Who can see a folder: everybody, the staff, the students of the chosen classes, or its owner alone. */
const access = 'access:everybody-A|staff-T|classes-S|owner-F';

export const driveService = service('dwrCoachingOVService', {
  /** `key` is the encoded id with which `feedService.folder` opens the new folder. */
  addFolder: adds('saveFolder', 'drive', `$bid name:words50 ${access} classes:class[] $otype`, {
    id: as<number>('lastInsertId'),
    key: as<string>('xl'),
  }),
  /** Saves only the fields in `changed`, as "name,access", so two people can edit a folder at the same time. */
  changeFolder: sets(
    'updateFolderName',
    'drive',
    `name:words50 ${access} classes:class[] folder:folder $otype changed?`,
  ),
  /** `folders` has one row, the folder. If it is for some classes, `classes` has a row with their ids, "12,15". */
  folder: reads('getFldData', 'drive', 'folder:folder $otype', {
    folders: `schRes: _ name _ _ ${access}`,
    classes: 'subLst: classes',
  }),
  /**
   * Files can be added to folders on any level, although only folders on the top level can be changed. The server
   * ignores `ids` and `names`, because `files` includes them.
   */
  addFiles: adds('addFiles', 'drive', 'folder:anyFolder ids[] names[] files $eovid $otype'),
  /** Removes a file whose `mayRemove` is true, although the name on the wire says "folder". */
  removeFile: takesBack('delFolder', 'drive', 'file:removableFile $otype'),
});
