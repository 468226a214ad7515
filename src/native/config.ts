import type { AppConfig } from './apps/record.ts';

/** What makes one launcher differ from another. The build writes addresses, ids and the packaged app over these values. */
export interface LauncherConfig {
  launcherID: string;
  launcherName: string;
  developerMode: boolean;
  /** iPhones show apps in their older web view. */
  UIWebView: boolean;
  lumLogin: boolean;
  lumSignup: boolean;
  lumLogout: boolean;
  primaryButton: string;
  appFilter: boolean;
  loginAfterSignup: boolean;
  logoutOffline: boolean;
  lumSignupCmd: string | null;
  lumLoginCmd: string | null;
  lumRecoverCmd: string | null;
  lumTermsCmd: string | null;
  lumInstallCmd: string | null;
  theme: {
    HideKeyboardFormAccessoryBar: boolean;
    StatusBarBackgroundColor: string;
    accentColor: string;
    activeColor: string;
  };
  /** The plugins whose bridges are loaded, by their keys. */
  plugins: Record<string, object>;
  strings: Record<string, string>;
  /** Completes the name of a design environment in the cloud. */
  ideDomain: string;
  launcherUpdateURL?: string;
  launcherParamsURL?: string;
  /** For apps that register for pushes on Android without a project of their own. */
  pushSenderID?: string;
  /** The payment service's page library. Without it the apps' payment buttons do nothing. */
  checkoutURL?: string;
  /** What the native project needs for push messages; nothing here reads it. */
  notificationsGoogleServicesJSON?: string;
  /** The app that starts in place of the launcher's own pages. */
  rootApp?: AppConfig;
}

export const config: LauncherConfig = {
  launcherID: '',
  launcherName: 'CVR',
  developerMode: false,
  UIWebView: false,
  lumLogin: false,
  lumSignup: false,
  lumLogout: false,
  primaryButton: 'btn-connect',
  appFilter: false,
  loginAfterSignup: false,
  logoutOffline: false,
  lumSignupCmd: null,
  lumLoginCmd: null,
  lumRecoverCmd: null,
  lumTermsCmd: null,
  lumInstallCmd: null,
  ideDomain: 'ide.example.org',
  theme: {
    HideKeyboardFormAccessoryBar: false,
    StatusBarBackgroundColor: '#39403A',
    accentColor: '#37B349',
    activeColor: '#257831',
  },
  plugins: {
    SplashScreen: {},
    Keyboard: {},
    Device: {},
    Compass: {},
    Inappbrowser: {},
    Geolocation: {},
    Vibration: {},
    StatusBar: {},
    Camera: {},
    Shelldriverhandler: {},
    Notification: {},
    Stripe: {},
    Lscookies: {},
    Sqlite: {},
    Haptic: {},
    Media: {},
    SocialSharing: {},
    Touchid: {},
    Speech: {},
    Linkedin: {},
    Pdf: {},
  },
  strings: {
    title: 'Veltara Application Container',
    'offline-bar': "You're currently offline",
    btn_back: 'back',
    title1: 'Veltara',
    title2: 'Launcher',
    wait_msg: 'Waiting for a preview...',
    connect_msg: 'Connecting...',
    start_msg: 'Starting preview...',
    lbl_login_username: 'Username',
    lbl_login_password: 'Password',
    lbl_login_keep: 'Keep me logged in',
    lbl_signup_username: 'Username',
    lbl_signup_email: 'Email',
    lbl_signup_password: 'Password',
    lbl_signup_accept: 'I agree to the ',
    termsLink: 'Terms and Conditions',
    lbl_connect_server: 'Server',
    lbl_connect_username: 'Username',
    lbl_connect_devicename: 'Device name',
    btn_login: 'login',
    btn_signup: 'sign up',
    btn_connect: 'connect',
    btn_qrcode: 'connect via QR code',
    btn_connect_close: 'close connection',
    btn_recover_open: 'Forgotten password?',
    lbl_recover_user: 'Username or Email',
    'btn-recover': 'send me the password',
    terms_title: 'Terms and Conditions',
    terms_text_HTML: 'No terms to show. Please retry later.',
    terms_close: 'close',
    recovery_close: 'close',
    logout_close: 'cancel',
    logout_confirm: 'logout',
    appslist_message: 'No page to preview.',
    err_empty_username: 'Please insert an username',
    err_empty_devicename: 'Please insert a devicename',
    err_empty_server: 'Please insert a server url',
    err_empty_email: 'Please insert a valid email address',
    err_empty_password: 'Please insert a password',
    err_not_accepted: 'Please read and accept the terms and conditions',
    err_empty_username_mail: 'Insert your username or the mail address specified when signed up',
    message_recovery_HTML: 'Password sent to<br><b>your mailbox</b>',
    status_install: 'Installing...',
    status_error: 'Error: ',
    status_offline: 'Online only',
    signup_confirmation_HTML: "You've successfully created a new account as <strong>@username</strong>!",
    'confirm-logout-HTML':
      "<strong>You're currently offline</strong><br/>If you log out now you won't<br/>be able to log back in!",
    'upgrading-app-HTML': 'Optimizing experience<br>Just a moment please',
  },
};
