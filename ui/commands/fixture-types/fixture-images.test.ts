import { expect, it } from 'vitest';
import { createTestApp, fakeBridge } from '../../app/testing';
import { openFixtureImage, readFixturePhoto, readFixtureSymbol } from './fixture-images';

const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9">${content}</svg>`;

it.each([
  ['a photo by its type', readFixturePhoto, new File(['x'], 'lamp', { type: 'image/webp' }), 'image/webp'],
  ['a photo by its ending', readFixturePhoto, new File(['x'], 'lamp.JPG'), 'image/jpeg'],
  ['no text for a photo', readFixturePhoto, new File(['x'], 'lamp.txt', { type: 'text/plain' }), undefined],
  ['a symbol', readFixtureSymbol, new File([svg('<path d="M1 1h4"/>')], 'lamp.svg'), 'image/svg+xml'],
  ['no photo for a symbol', readFixtureSymbol, new File(['x'], 'lamp.png'), undefined],
])('takes %s', async (_, read, file, type) => {
  expect(/^data:([^;]+)/.exec((await read(file))?.url ?? '')?.[1]).toBe(type);
});

it('takes only the shapes of a symbol, black where it says nothing', async () => {
  const drawing = (content: string) => readFixtureSymbol(new File([svg(content)], 'lamp.svg'));
  const symbol = await drawing('<script>alert(1)</script><path d="M1 1h4"/>');
  const text = atob(symbol?.url.split(',')[1] ?? '');
  expect(text).toMatch(/^<svg fill="#000000".*><path d="M1 1h4"><\/path><\/svg>$/);
  await expect(drawing('<script>alert(1)</script>')).rejects.toThrow('SVG must contain vector shapes');
});

it('opens no symbol of a fixture file with its scripts', async () => {
  const opened: string[] = [];
  const openEmbeddedMedia = async ({ dataUrl }: { dataUrl: string }) => {
    opened.push(atob(dataUrl.split(',')[1] ?? ''));
    return { ok: true as const, path: '' };
  };
  const app = createTestApp({ bridge: fakeBridge({ openEmbeddedMedia }) });
  const open = (content: string) =>
    openFixtureImage(app, { url: `data:image/svg+xml;base64,${btoa(svg(content))}`, fileName: 'lamp.svg' });
  expect(await open('<script>alert(1)</script><path d="M1 1h4"/>')).toBe('');
  expect(await open('<script>alert(1)</script>')).toContain('SVG must contain vector shapes');
  expect(opened).toEqual([expect.stringMatching(/^<svg[^>]*><path d="M1 1h4"><\/path><\/svg>$/)]);
});
