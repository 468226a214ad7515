/** What the pieces cost, to the cent. A half cent goes up. */
export const bookingTotal = (pieces: number | null, price: number | null): number =>
  Math.round((pieces ?? 0) * (price ?? 0) * 100) / 100;
