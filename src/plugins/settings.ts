/** Where browsers find the social networks. */
export const networks = {
  /** The sites on which somebody shares something, in the order in which they are offered. */
  sharing: {
    facebook: 'https://www.facebook.com',
    twitter: 'https://twitter.com',
    linkedin: 'https://www.linkedin.com',
    googleplus: 'https://plus.google.com',
  },
  /** The scripts with which somebody logs in by an account there. */
  scripts: {
    facebook: 'https://connect.facebook.net/en_US/sdk.js',
    linkedin: 'https://platform.linkedin.com/in.js?async=true',
  },
};
