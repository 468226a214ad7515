export const shortestPassword = 8;

/** Why a member can't change the password, in the words of the app's screens. */
export const passwordFaults = {
  wrong: 'Password attuale non corretta',
  short: `La nuova password deve essere lunga almeno ${shortestPassword} caratteri`,
  differs: 'La password di conferma non coincide con la nuova password',
  same: "E' necessario che la nuova password sia differente dalla password attuale",
};
