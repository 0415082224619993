/** The methods of the server's course service. */
import { courseService } from '../../../../contract/services/courses.ts';
import { serviceOf } from '../../../frame/server.ts';

export const courses = serviceOf(courseService);
