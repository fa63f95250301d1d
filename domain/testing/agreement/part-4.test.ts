/*
 * Runs the comparison of both engines for seeds 1336 to 1669.
 */
import { testAgreement } from './agreement';

testAgreement(4);
