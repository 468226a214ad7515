/** The launcher begins anew: that is how its first app restarts. */
export const restart = (): void => location.reload();
