/** The library puts its picker into jQuery, which has to be on the page. */
declare module 'clockpicker/dist/jquery-clockpicker.js' {}
