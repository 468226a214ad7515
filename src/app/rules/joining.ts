/** Why a member can't join an event any more, in the words of the app's screens. */
export const closedEvent = "Impossibile partecipare quando l'evento è chiuso.";
export const tooLate = 'Tempo scaduto per le prenotazioni';
export const tooLateForMeal = (deadline: string): string => `${tooLate} al terzo tempo: ${deadline}`;

/** Whether a save has failed for one of these reasons, which its member shall hear. */
export const isRefusal = (error: string): boolean => error === closedEvent || error.startsWith(tooLate);
