/** An error in the user's words. The text of any other is for whoever runs the app. */
export class Refusal extends Error {}
