import { MAVRIN_SOCKET_PATH, type MessageToHost, type MessageToPhone } from '../domain/remote/messages';
import './main.css';

const TOKEN = 'mavrin.authToken';

/** Pairs, and comes back by itself. */
function connect(): void {
  const socket = new WebSocket(
    `${location.protocol === 'https:' ? 'wss' : 'ws'}://${location.host}${MAVRIN_SOCKET_PATH}`,
  );
  const send = (message: MessageToHost) => socket.send(JSON.stringify(message));
  socket.onopen = () => {
    const authToken = localStorage.getItem(TOKEN);
    const pairingToken = new URLSearchParams(location.search).get('pair') ?? '';
    if (authToken) send({ type: 'auth.resume', authToken });
    else {
      const [, device = 'Mobile Browser'] = /(iPad|iPhone)/i.exec(navigator.userAgent) ?? [];
      send({ type: 'pair.request', pairingToken, deviceName: navigator.platform, deviceType: device });
    }
  };
  socket.onmessage = ({ data }) => receive(JSON.parse(data));
  socket.onclose = () => {
    say('Disconnected, retrying');
    setTimeout(connect, 1200);
  };
}

function receive(message: MessageToPhone): void {
  if (message.type === 'auth.accepted') {
    localStorage.setItem(TOKEN, message.authToken);
    say('Connected');
  } else if (message.type === 'pair.pending') say('Waiting for desktop approval');
  else if (message.type === 'pair.rejected' || message.type === 'auth.rejected') {
    localStorage.removeItem(TOKEN);
    say(message.message);
  }
}

function say(text: string): void {
  const status = document.querySelector('[role="status"]');
  if (status) status.textContent = text;
}

connect();
