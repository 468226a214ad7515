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
    'offline-bar': 'Sei offline',
    btn_back: 'indietro',
    btn_delete: 'elimina',
    icon_connect: 'Collega',
    icon_refresh: 'Aggiorna',
    icon_logout: 'Esci',
    search_field: 'Cerca',
    title1: 'Veltara',
    title2: 'Launcher',
    wait_msg: "In attesa dell'anteprima...",
    connect_msg: 'Collegamento in corso...',
    start_msg: "Avvio dell'anteprima...",
    lbl_login_username: 'Nome utente',
    lbl_login_password: 'Password',
    lbl_login_keep: 'Ricordami',
    lbl_signup_username: 'Nome utente',
    lbl_signup_email: 'E-mail',
    lbl_signup_password: 'Password',
    lbl_signup_accept: 'Accetto i ',
    termsLink: 'termini e condizioni',
    lbl_connect_server: 'Server',
    lbl_connect_username: 'Nome utente',
    lbl_connect_devicename: 'Nome del dispositivo',
    btn_login: 'accedi',
    btn_signup: 'registrati',
    btn_connect: 'collega',
    btn_qrcode: 'collega con il codice QR',
    btn_connect_close: 'chiudi il collegamento',
    btn_recover_open: 'Password dimenticata?',
    lbl_recover_user: 'Nome utente o e-mail',
    'btn-recover': 'inviami la password',
    terms_title: 'Termini e condizioni',
    terms_text_HTML: 'Non ci sono termini da mostrare. Riprova più tardi.',
    terms_close: 'chiudi',
    recovery_close: 'chiudi',
    signup_close: 'chiudi',
    logout_close: 'annulla',
    logout_confirm: 'esci',
    appslist_message: "Non c'è nessuna pagina da mostrare.",
    err_empty_username: 'Inserisci il nome utente',
    err_empty_devicename: 'Inserisci il nome del dispositivo',
    err_empty_server: "Inserisci l'indirizzo del server",
    err_empty_email: 'Inserisci un indirizzo e-mail valido',
    err_empty_password: 'Inserisci la password',
    err_not_accepted: 'Leggi e accetta i termini e le condizioni',
    err_empty_username_mail: "Inserisci il nome utente o l'indirizzo e-mail con cui ti sei registrato",
    err_request: 'Il servizio non è raggiungibile',
    err_response: 'Il servizio non ha risposto come dovrebbe',
    message_recovery_HTML: 'La password è stata inviata<br><b>alla tua casella di posta</b>',
    status_install: 'Installazione...',
    status_error: 'Errore: ',
    status_offline: 'Solo online',
    signup_confirmation_HTML: "Hai creato l'account <strong>@username</strong>!",
    'confirm-logout-HTML': '<strong>Sei offline</strong><br/>Se esci ora<br/>non potrai accedere di nuovo!',
    'upgrading-app-HTML': "Aggiornamento dell'app<br>Un momento",
  },
};
