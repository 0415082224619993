/** The videos' service, ready to be called. */
import { videoService } from '../../../../contract/services/videos.ts';
import { serviceOf } from '../../../frame/server.ts';

export const server = serviceOf(videoService);
