/** The courses' service, ready to be called. */
import { courseService } from '../../../../contract/services/courses.ts';
import { serviceOf } from '../../../frame/server.ts';

export const courses = serviceOf(courseService);
