/** Prints a document of the host from a frame out of sight. Resolves when the print dialog has closed. */
export default function print(address: string): Promise<void> {
  return new Promise((resolve) => {
    const frame = document.createElement('iframe');
    // No access to this page or to the host, and a process of its own: the console goes on while the dialog is open.
    frame.setAttribute('sandbox', 'allow-scripts allow-modals');
    frame.style.cssText = 'position:fixed;left:-9999px;width:1123px;height:794px;border:0';
    frame.src = address;
    const hear = ({ source, data }: MessageEvent) => {
      if (source !== frame.contentWindow || data !== 'kestrane-printed') return;
      removeEventListener('message', hear);
      frame.remove();
      resolve();
    };
    addEventListener('message', hear);
    document.documentElement.append(frame);
  });
}
