/** How many videos a member votes for in a calendar year. */
export const votesPerYear = 3;

/** What a member hears after a vote, who may still give so many. As markup. */
export const thanksForVote = (left: number): string =>
  `Grazie per aver votato!<br> ${left > 0 ? `Hai ancora ${left} voti` : 'Hai terminato il numero voti'}`;
