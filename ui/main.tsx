import { mountRenderer, showPlatformFailure } from './start/mount';
import { StartScreen } from './start/StartScreen';

mountRenderer(() => <StartScreen bridge={window.kestrane} />).catch(showPlatformFailure);
