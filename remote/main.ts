import { KEPT_MEDIA } from '../domain/fixtures/kept-media';
import { MAVRIN_COOKIE } from '../domain/remote/messages';
import { openStorage } from './choices';
import { Connection } from './connection';
import { serveControls } from './controls';
import { Desk } from './desk';
import { tameGestures } from './gestures';
import './style/index.css';
import { serveCells } from './pages/attribute/cell-drag';
import { servePad } from './pages/attribute/pad';
import { Screen } from './screen';
import { dragSliders } from './slider-drag';

// The page that phones and tablets open: it shows what the desk tells, and tells the desk what is touched.

const storage = openStorage();
const connection = new Connection({
  address: location,
  device: navigator,
  storage,
  changed: () => screen.request(),
  accepted(authToken) {
    // biome-ignore lint/suspicious/noDocumentCookie: Safari and Firefox have no other way.
    document.cookie = `${MAVRIN_COOKIE}=${authToken}; path=${KEPT_MEDIA}; SameSite=Strict`;
    desk.resume();
  },
});
const desk = new Desk(connection);
const screen = new Screen(document, connection, storage);

// Before the controls hear of it: what is pressed may fail anew.
const touch = () => {
  connection.touch();
  screen.touch();
};
document.addEventListener('pointerdown', touch, true);
tameGestures(document);
serveCells(document, desk, screen);
servePad(document, desk, screen);
serveControls(document, desk, screen);
dragSliders(document);
connection.connect();
screen.draw();
