/**
 * Keys and addresses of outside services. The host hands them to the app process alone, in its environment; a missing key
 * keeps what would be sent in files. Certificates and accounts are named by the paths of their files, which belong outside
 * every folder that is published.
 */
const { env } = process;

export const settings = {
  mail: {
    url: env['MAIL_URL'] || 'https://api.sendgrid.com',
    key: env['MAIL_KEY'],
    /** Letters that its plan sends in a day. */
    perDay: Number(env['MAIL_PER_DAY']) || 300,
    /** For apps that have no key of their own yet. */
    testKey: env['MAIL_TEST_KEY'],
    /** The address that the club's mails come from. */
    from: env['MAIL_FROM'] || 'noreply@localhost',
    /** The address of the picture at the top of the app's letters; the app has one of its own. */
    logo: env['MAIL_LOGO'],
  },
  push: {
    android: {
      url: env['PUSH_ANDROID_URL'] || 'https://fcm.googleapis.com',
      /** The file of the service account. */
      account: env['PUSH_ANDROID_ACCOUNT'],
    },
    ios: {
      url: env['PUSH_IOS_URL'],
      certificate: env['PUSH_IOS_CERTIFICATE'],
      key: env['PUSH_IOS_KEY'],
    },
    /** Whom the browsers' push services may write to. */
    contact: env['PUSH_CONTACT'] || 'mailto:noreply@localhost',
  },

  images: {
    /** GraphicsMagick's program. */
    program: env['IMAGE_TOOL'] || 'gm',
    /** Larger pictures are refused: they would fill the memory. */
    mostPixels: Number(env['IMAGE_PIXELS']) || 60_000_000,
  },
  google: {
    /** Where the owner of an account lets the app in, and where it gets its tokens. */
    consent: env['GOOGLE_CONSENT_URL'] || 'https://accounts.google.com/o/oauth2/v2/auth',
    token: env['GOOGLE_TOKEN_URL'] || 'https://oauth2.googleapis.com/token',
    mail: env['GOOGLE_MAIL_URL'] || 'https://gmail.googleapis.com',
    script: env['GOOGLE_SCRIPT_URL'] || 'https://script.googleapis.com',
    drive: env['GOOGLE_DRIVE_URL'] || 'https://www.googleapis.com',
  },
  payments: {
    url: env['PAYMENTS_URL'] || 'https://api.stripe.com',
    /** The version of the service whose parameters the app uses; without one it is the account's own. */
    version: env['PAYMENTS_VERSION'],
  },
};
