/** Videos of the public video site. */
import { as, method, service } from '../service.ts';

export const videoService = service('dwrCommunityGroupService', {
  /** What the site says about a video, as its own text; `contract/video-links.ts` reads it. */
  getYtubeDta: method('anyone', 'video', { xl: as<string>() }),
});
