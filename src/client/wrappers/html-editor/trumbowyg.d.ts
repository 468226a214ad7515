/** The library puts its editor into jQuery, which has to be on the page. */
declare module 'trumbowyg' {}

declare module 'trumbowyg/dist/ui/icons.svg' {
  const markup: string;
  export default markup;
}
