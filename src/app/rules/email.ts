/** Whether a text looks like an e-mail address, as the club's forms want it. */
export const isEmail = (text: string | null | undefined): boolean =>
  /^[a-zA-Z0-9._+-]+@[a-zA-Z0-9.-]+\.[a-zA-Z]{2,}$/.test(text ?? '');

/** What the app's screens say of one that they can't take. */
export const emailFaults = {
  invalid: "Inserire un'email valida",
  unknown: 'Non è presente nessun utente registrato con questa email',
};
