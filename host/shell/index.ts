export { startShell } from './shell';
export { lockSingleInstance } from './single-instance';
