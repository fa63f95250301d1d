import { expect, test } from 'vitest';
import { bytesToBase64, bytesToDataUrl, dataUrlToBytes } from './bytes';

test('data URLs keep every byte', () => {
  const bytes = Uint8Array.from({ length: 100_000 }, (_, index) => index % 256);
  const url = bytesToDataUrl(bytes, 'model/gltf-binary');
  expect(url.startsWith('data:model/gltf-binary;base64,AAECAwQF')).toBe(true);
  const back = dataUrlToBytes(url);
  expect(back.length).toBe(bytes.length);
  expect(back.every((byte, index) => byte === bytes[index])).toBe(true);
  const ends = ['', 'a', 'ab', 'abc'].map((text) => bytesToBase64(new TextEncoder().encode(text)));
  expect(ends).toEqual(['', 'YQ==', 'YWI=', 'YWJj']);
  expect(dataUrlToBytes('data:text/plain,a%20%C3%A9')).toEqual(new TextEncoder().encode('a é'));
});

test.each(['data:text/plain', 'data:text/plain,%E', 'data:image/png;base64,§'])('refuses %j', (url) => {
  expect(() => dataUrlToBytes(url)).toThrow('Invalid data URL.');
});
