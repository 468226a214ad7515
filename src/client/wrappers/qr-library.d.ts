/** The QR code library brings no types. This part of it computes the modules and draws nothing. */
declare module 'qrcode/lib/core/qrcode.js' {
  interface Symbol {
    /** `size` rows of as many modules; 1 is dark. */
    modules: { size: number; data: Uint8Array };
  }
  const library: { create(text: string, options: { errorCorrectionLevel: string | undefined }): Symbol };
  export default library;
}
