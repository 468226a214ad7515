/** What the app says when something can't be saved, for want of a better reason. */
export const refused = 'Rilevati errori durante il salvataggio.';
