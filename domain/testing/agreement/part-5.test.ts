/*
 * Runs the comparison of both engines for seeds 1670 to 2003.
 */
import { testAgreement } from './agreement';

testAgreement(5);
