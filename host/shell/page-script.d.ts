/** The source of a function: the default export of a module for the page, with everything that it imports. */
declare module '*?script' {
  const source: string;
  export default source;
}
