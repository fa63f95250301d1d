/** All that is heard here goes to the port that the page sends. */
export default function midi(): void {
  addEventListener(
    'message',
    async ({ ports: [port] }) => {
      const access = await navigator.requestMIDIAccess?.().catch(() => undefined);
      if (!access || !port) return;
      const attach = () => {
        for (const input of access.inputs.values()) {
          input.onmidimessage = ({ data }) => port.postMessage({ inputId: input.id, bytes: data });
        }
      };
      access.onstatechange = attach;
      attach();
    },
    { once: true },
  );
}
