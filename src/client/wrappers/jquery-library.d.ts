/** jQuery brings no types. What its plugins add is told by the wrappers that use them. */
declare module 'jquery' {
  const jquery: (node: HTMLElement) => object;
  export default jquery;
}
