/**
 * An element as what it is inside the framework: a bag of properties by name. Screens never need this; their elements
 * have typed properties.
 */
export const bagOf = (element: object): Record<string, unknown> => element as Record<string, unknown>;
