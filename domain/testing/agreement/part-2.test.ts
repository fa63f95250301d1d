/*
 * Runs the comparison of both engines for seeds 668 to 1001.
 */
import { testAgreement } from './agreement';

testAgreement(2);
