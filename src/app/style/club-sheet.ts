export const clubSheet = (utilities: string): string => `${utilities}`;
