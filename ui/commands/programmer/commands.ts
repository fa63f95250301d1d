// What the keys of the top bar and of controllers do with the selection and the programmer.

export { redoProgrammer, undoProgrammer } from '../../app/programmer-changes';
export { toggleBlind } from './blind';
export { clearProgrammer, isSomethingToClear, pressClear } from './clear';
export { stepHighlight, toggleHighlight } from './highlight';
export { locateFixtures } from './locate';
