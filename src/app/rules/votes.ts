/** How many videos a member votes for in a calendar year. */
export const votesPerYear = 3;
