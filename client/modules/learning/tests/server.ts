/** The tests' service, ready to be called. */
import { testService } from '../../../../contract/services/tests.ts';
import { serviceOf } from '../../../frame/server.ts';

export const server = serviceOf(testService);
