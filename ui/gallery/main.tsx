import { createRoot } from 'react-dom/client';
import { showTheme, themeFrom } from '../theme/theme';
import { Gallery } from './Gallery';

// ?theme=light, and ?keyboard or ?keyboard=select-all for the on-screen keyboard.
const query = new URLSearchParams(location.search);
showTheme(themeFrom(query.get('theme')));
await document.fonts.load('1em "Encode Sans Variable"');
createRoot(document.getElementById('root') as HTMLElement).render(<Gallery keyboard={query.get('keyboard')} />);
