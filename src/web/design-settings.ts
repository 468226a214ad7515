/** What the tools for designing and testing need to know of the world around them. */
export const designSettings = {
  /** The name under which the pages of the design environment present themselves. */
  environment: 'Veltara',
  /** Its letters, from a service for fonts; without them the system's own do. */
  fonts: 'https://fonts.googleapis.com/css?family=Source+Sans+Pro:200,300,600|Source+Code+Pro',
  /** The browser's extension that takes pictures of the screen, and where one gets it. */
  screenshots: { extension: '', store: '' },
};
