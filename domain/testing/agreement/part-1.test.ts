/*
 * Runs the comparison of both engines for seeds 334 to 667.
 */
import { testAgreement } from './agreement';

testAgreement(1);
