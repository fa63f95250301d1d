/** A number field knows the decimal sign of the browser's language alone and drops the other: 2,5 would become 25. */
export function installDecimalComma(page: Document): () => void {
  const parts = new Intl.NumberFormat().formatToParts(1.5);
  const sign = parts.find(({ type }) => type === 'decimal')?.value;
  const write = (event: InputEvent) => {
    const { data, target } = event;
    if (!data?.includes(',') || sign === ',' || !(target instanceof HTMLInputElement) || target.type !== 'number')
      return;
    event.preventDefault();
    page.execCommand('insertText', false, data.replace(',', '.'));
  };
  page.addEventListener('beforeinput', write, true);
  return () => page.removeEventListener('beforeinput', write, true);
}
