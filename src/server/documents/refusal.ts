/** An error in the user's words. The text of any other is for whoever runs the app. */
export class Refusal extends Error {}

/** Whoever asks may not see that. */
export class Forbidden extends Error {}
