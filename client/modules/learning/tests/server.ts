/** The server's methods for the tests that students take. */
import { testService } from '../../../../contract/services/tests.ts';
import { serviceOf } from '../../../frame/server.ts';

export const server = serviceOf(testService);
