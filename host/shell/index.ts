export { openSecureStorage } from './secure-storage';
export { startShell } from './shell';
export { lockSingleInstance } from './single-instance';
