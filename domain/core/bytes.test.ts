/*
 * Takes bytes to data URLs and back, at once and in steps, with the lengths where padding and
 * slices change. Bad input makes the direct way throw, while the stepped way answers undefined.
 */
import { expect, test } from 'vitest';
import { bytesToBase64, bytesToDataUrl, dataUrlToBytes, dataUrlToBytesInSteps } from './bytes';
import { finish } from './steps';

test('data URLs keep every byte', () => {
  const bytes = Uint8Array.from({ length: 100_000 }, (_, index) => index % 256);
  const url = bytesToDataUrl(bytes, 'model/gltf-binary');
  expect(url.startsWith('data:model/gltf-binary;base64,AAECAwQF')).toBe(true);
  const back = dataUrlToBytes(url);
  expect(back.length).toBe(bytes.length);
  expect(back.every((byte, index) => byte === bytes[index])).toBe(true);
  // Lengths 0 to 3 cover each amount of padding.
  const ends = ['', 'a', 'ab', 'abc'].map((text) => bytesToBase64(new TextEncoder().encode(text)));
  expect(ends).toEqual(['', 'YQ==', 'YWI=', 'YWJj']);
  expect(dataUrlToBytes('data:text/plain,a%20%C3%A9')).toEqual(new TextEncoder().encode('a é'));
});

// No comma, a broken percent code and a foreign character all end in the same error.
test.each(['data:text/plain', 'data:text/plain,%E', 'data:image/png;base64,§'])('refuses %j', (url) => {
  expect(() => dataUrlToBytes(url)).toThrow('Invalid data URL.');
});

test('large data URLs are taken apart in steps, or left to others', () => {
  const inSteps = (url: string) => finish(dataUrlToBytesInSteps(url));
  // 196,608 bytes make exactly one slice of 262,144 characters; 500,000 need one padding
  // character, 500,001 none.
  for (const size of [0, 196_608, 500_000, 500_001]) {
    const url = bytesToDataUrl(
      Uint8Array.from({ length: size }, (_, index) => index * 7),
      'a/b',
    );
    // The single byte makes a refusal fail, even at size 0.
    expect(bytesToDataUrl(inSteps(url) ?? new Uint8Array(1), 'a/b') === url).toBe(true);
  }
  // Blanks in the middle would move what follows.
  const gap = bytesToDataUrl(new Uint8Array(300_000), 'a/b').replace('AAAAAAAA', 'AAAA    ');
  for (const url of [gap, 'data:text/plain,abcd', 'a text', 'data:a/b;base64,ab*d']) {
    expect(inSteps(url)).toBe(undefined);
  }
});
