/** What the public video site says about its videos. */
import { videoService } from '../../contract/services/videos.ts';
import { toSiteData } from '../../contract/video-links.ts';
import { siteVideo } from '../domain/videos.ts';
import { serve } from '../remoting.ts';

serve(videoService, {
  async getYtubeDta(_, { video }) {
    const found = await siteVideo(video);
    return { xl: found ? toSiteData(found) : '{}' };
  },
});
