/*
 * Runs the comparison of both engines for seeds 1002 to 1335.
 */
import { testAgreement } from './agreement';

testAgreement(3);
