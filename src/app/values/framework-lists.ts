/*
 * Gathers the framework's choice lists into one record whose keys are the dotted names under which
 * defineValueLists later publishes them and hangs them on App. In each key the last part becomes
 * the member and whatever stands before it the owner, while Colors, Sizes and Paddings have no dot
 * and so sit directly on App. A list comes from namesList when its names alone are enough, and
 * from valueList when names are paired with values such as numbers, null, JSON text or nested
 * records. The small helpers in front only build text or records while the module loads, so they
 * must be defined before the record that calls them.
 */
import { namesList, valueList, type AnyValueList } from '../../shared/value-list.ts';

/** The choices that the framework's classes and widgets offer, under the names by which apps and design tools find them. */

/** What a design tool shows, in both its languages. */
const described = (it: string, en: string): string => `||lang=it||\n${it}\n||lang=en||\n${en}`;
/**
 * For labels that read the same in both languages. The text still goes into both sections, because
 * described writes an Italian and an English part in every case: inBoth('Camera') gives
 * "||lang=it||\nCamera\n||lang=en||\nCamera". Use described directly as soon as the two wordings
 * differ.
 */
const inBoth = (text: string): string => described(text, text);

/** A viewport of the design tool's preview. */
const viewport = (devicetype: string, size: string, orientation: string): string =>
  `{"devicetype":"${devicetype}","devicesize":${size},"position":{"l":0,"t":0},"orientation":"${orientation}","color":"#FFFFFF"}`;
/**
 * JSON text and not an object, because viewport pastes it without quotes behind "devicesize":. It
 * has to remain valid JSON with double-quoted keys, or the whole Theme.Devices value can no longer
 * be parsed. Both smartphone entries share it: width and height are not swapped for the horizontal
 * one, only the orientation field differs. So iPhone5H becomes
 * {"devicetype":"smartphone","devicesize":{"w":320,"h":576},"position":{"l":0,"t":0},"orientation":"horizontal","color":"#FFFFFF"}.
 */
const small = '{"w":320,"h":576}';
/**
 * Shared by iPadV and iPadH in the same way. The space after "h": means nothing to a JSON parser,
 * but it is copied as it stands into the values of both entries, so removing it changes these
 * strings for whatever compares them as text.
 */
const large = '{"w":768,"h": 1024}';

/** A choice of groupings or of kinds of statistics: every value is its name. */
const same = <const N extends string>(...names: N[]): Record<N, N> =>
  Object.fromEntries(names.map((name) => [name, name])) as Record<N, N>;

/**
 * The keys and the types of the values are both part of the contract. IonCol.Sizes holds the
 * number 1 for c1, so the text '1' finds nothing there, and File.fileEncoding has null as the real
 * value of binary. Where a second argument is given, its keys repeat names of the first; an entry
 * there is either a description or an object with n, src or both. The Analytics lists from
 * sessions to exceptions hold whole records as values, one for groupBy and one for statsType.
 * Database.DataTypes and Database.DriverTypes must stay equal to the constants of the database
 * model, which a test compares.
 */
export const frameworkLists: Readonly<Record<string, AnyValueList>> = {
  // ---- Views, device and theme ----
  'Device.orientation': namesList(['horizontal', 'vertical']),
  'Device.deviceType': namesList(['none', 'desktop', 'smartphone', 'tablet']),
  'View.showModes': namesList(['normal', 'popup']),
  'View.popupPosition': namesList([
    'center',
    'top',
    'right',
    'bottom',
    'left',
    'topleft',
    'topright',
    'bottomleft',
    'bottomright',
  ]),
  'View.popupRelativePosition': namesList(['top', 'right', 'bottom', 'left']),
  'Theme.Devices': valueList(
    {
      iPhone5V: viewport('smartphone', small, 'vertical'),
      iPhone5H: viewport('smartphone', small, 'horizontal'),
      iPadV: viewport('tablet', large, 'vertical'),
      iPadH: viewport('tablet', large, 'horizontal'),
      None: '{"devicetype":"none"}',
    },
    {
      iPhone5V: { src: 'icon-device-smartphone-portrait' },
      iPhone5H: {
        n: described(
          'Modello per uno schermo di tipo smartphone',
          'Template for a viewport of the smartphone type',
        ),
        src: 'icon-device-smartphone-landscape',
      },
      iPadV: { src: 'icon-device-tablet-portrait' },
      iPadH: {
        n: described('Modello per uno schermo di tipo tablet', 'Template for a viewport of the tablet type'),
        src: 'icon-device-tablet-landscape',
      },
      None: { src: 'icon-device-desktop' },
    },
  ),
  'Container.Layouts': namesList(['horizontal', 'vertical', 'absolute', 'table', 'none']),
  'SplitView.VisibilityStatus': valueList({
    Auto: 'auto',
    Never: 'never',
    Always: 'always',
    DeviceDependant: 'device',
  }),

  // ---- Component wrappers ----
  'ChatView.Permissions': valueList(
    { read: 'r', readWrite: 'rw' },
    {
      read: described('La vista può solo leggere la pagina', 'The view can only read the page'),
      readWrite: described(
        'La vista può leggere e scrivere la pagina',
        'The view can read and write the page',
      ),
    },
  ),
  'Gmap.mapType': valueList(
    { roadmap: 'ROADMAP', satellite: 'SATELLITE', terrain: 'TERRAIN', hybrid: 'HYBRID' },
    {
      roadmap: described('Strade senza immagini da satellite', 'Streets without satellite images'),
      satellite: described('Immagini da satellite senza strade', 'Satellite images without streets'),
      terrain: described('Rilievi e strade', 'Terrain levels and streets'),
      hybrid: described('Immagini da satellite e strade', 'Satellite images and streets'),
    },
  ),
  'ChartJs.chartType': namesList(['line', 'bar', 'horizontalBar', 'radar', 'polarArea', 'pie', 'doughnut']),
  'GoogleCharts.chartType': valueList({
    line: 'LineChart',
    bar: 'BarChart',
    pie: 'PieChart',
    geo: 'GeoChart',
    scatter: 'ScatterChart',
    column: 'ColumnChart',
    histogram: 'Histogram',
    combo: 'ComboChart',
    gauge: 'Gauge',
    area: 'AreaChart',
    steppedArea: 'SteppedAreaChart',
    bubble: 'BubbleChart',
    donut: 'DonutChart',
    org: 'OrgChart',
    treemap: 'TreeMap',
    table: 'Table',
    timeline: 'Timeline',
    candlestick: 'CandlestickChart',
    sankey: 'Sankey',
    gantt: 'Gantt',
  }),
  'Calendar.views': namesList(['month', 'basicWeek', 'basicDay', 'agendaWeek', 'agendaDay']),
  'ColorPicker.pickerTypes': namesList(['basic', 'full'], {
    basic: described('Più semplice, con le funzioni di base', 'Simpler, with the basic features'),
    full: described('Completo, con alcune funzioni avanzate', 'Complete, with some advanced features'),
  }),
  'ColorPicker.formatTypes': namesList(['HSL', 'HSV'], {
    HSL: described('Tonalità, saturazione, luminosità', 'Hue, saturation, lightness'),
    HSV: described('Tonalità, saturazione, valore', 'Hue, saturation, value'),
  }),
  'ProgressBar.progressType': valueList({
    Line: 'Line',
    Circle: 'Circle',
    SemiCircle: 'SemiCircle',
    Custom: 'Path',
  }),
  'ProgressBar.progressEasing': valueList({
    Linear: 'linear',
    EaseOut: 'easeOut',
    EaseIn: 'easeIn',
    EaseInOut: 'easeInOut',
    Bounce: 'bounce',
  }),
  /** The level's two bits in the code itself. */
  'QRCode.errorLevels': valueList({ Low: 1, Medium: 0, High: 3, Highest: 2 }),
  'ScrollContainer.scrollDirections': valueList({ vertical: 1, horizontal: 2, both: 3 }),
  'DropZone.Status': valueList({
    Added: 'added',
    Accepted: 'queued',
    Uploading: 'Uploading',
    Canceled: 'canceled',
    Error: 'error',
    Success: 'success',
  }),
  'Interactable.acceptedElements': namesList(['parent', 'siblings', 'children', 'view']),
  'Interactable.axis': namesList(['x', 'y']),
  'Interactable.invertValues': namesList(['none', 'negate', 'reposition']),
  'Interactable.dragTypes': namesList(['drag', 'move', 'copy']),
  'Interactable.Edges': valueList({ top: 1, left: 2, bottom: 3, right: 4 }),
  'Swiper.paginationTypes': namesList(['none', 'bullets', 'dynbullets', 'fraction', 'progressbar'], {
    dynbullets: inBoth('Dynamic bullets'),
    progressbar: inBoth('Progress bar'),
  }),
  'Swiper.effects': namesList(['slide', 'fade', 'cube', 'coverflow', 'flip']),

  // ---- Data, documents and files ----
  'DataMap.likeTypes': valueList(
    { noLike: 0, equals: 1, startsWith: 2, contains: 3 },
    {
      noLike: described('Operatore =, senza like', 'Operator =, no like'),
      equals: described('campo like valore', 'field like value'),
      startsWith: described('campo like valore%', 'field like value%'),
      contains: described('campo like %valore%', 'field like %value%'),
    },
  ),
  'DataMap.dataPagingModes': valueList(
    { none: 0, offset: 1, keyset: 2 },
    {
      none: described('Nessuna paginazione', 'No paging'),
      offset: described("Con l'operatore offset", 'With the offset operator'),
      keyset: described(
        'Con un filtro sulla chiave: richiede che la mappa sia ordinata',
        'With a filter on the key: requires the map to be sorted',
      ),
    },
  ),
  'DataMap.errorSources': namesList(['load', 'save', 'validation'], {
    load: described('Errore durante il caricamento', 'Error during loading'),
    save: described('Errore durante il salvataggio', 'Error during saving'),
    validation: described('Errore impostato su una riga con setError', 'Error set on a row by setError'),
  }),
  'Document.loadTypes': valueList(
    { load: 0, loadChildCollection: 1, loadCollection: 2 },
    {
      load: described('Caricamento di un documento', 'Load of a document'),
      loadChildCollection: described(
        'Caricamento di una collection di un documento',
        'Load of a child collection of a document',
      ),
      loadCollection: described(
        'Caricamento di una collection di documenti',
        'Load of a collection of documents',
      ),
    },
  ),
  'Document.validationReasons': namesList(['change', 'save', 'sync'], {
    change: described(
      "Una proprietà è cambiata dall'interfaccia utente",
      'A property was changed from the user interface',
    ),
    save: described('Prima del salvataggio del documento', 'Before the document is saved'),
    sync: described('Durante la sincronizzazione', 'During synchronization'),
  }),
  'Document.savePhases': namesList(['beforeSave', 'inserting', 'updating', 'deleting', 'afterSave'], {
    beforeSave: described('Fase preliminare', 'Preliminary phase'),
    inserting: described('Inserimento', 'Insertion'),
    updating: described('Aggiornamento', 'Update'),
    deleting: described('Cancellazione', 'Deletion'),
    afterSave: described('Fase conclusiva', 'Concluding phase'),
  }),
  'Fs.internalType': namesList(['permanent', 'temp', 'resource', 'private'], {
    permanent: described('Permanente: il tipo predefinito', 'Permanent: the default'),
    temp: described('Temporaneo', 'Temporary'),
    resource: described(
      'Risorsa, in sola lettura: qui si trovano le risorse del progetto',
      "Resource, read only: the project's resources lie here",
    ),
    private: described(
      "Privato: mai raggiungibile dall'esterno, quindi non scaricabile nel browser",
      'Private: never reachable from outside, so never downloadable in the browser',
    ),
  }),
  'File.fileEncoding': valueList({
    binary: null,
    utf8: 'utf-8',
    ascii: 'ascii',
    ucs2: 'ucs2',
    base64: 'base64',
  }),
  'Database.DataTypes': valueList({
    INT: 'i',
    FLOAT: 'f',
    DECIMAL: 'd',
    VARCHAR: 'vc',
    CHAR: 'c',
    BLOB: 'bl',
    CLOB: 'cl',
    BOOL: 'b',
    DATE: 'da',
    TIME: 'ti',
    DATETIME: 'dt',
    UUID: 'id',
    AUTOINCR: 'ai',
    JSON: 'j',
  }),
  'Database.DriverTypes': namesList(['WebSQL', 'Native', 'None']),

  // ---- Synchronization, web API, analytics and camera ----
  'Sync.autoConnectTypes': valueList(
    { alwaysConnected: 1, automatic: 2, manual: 3 },
    {
      alwaysConnected: described(
        "All'avvio della sessione; dopo una disconnessione riprova a intervalli crescenti",
        'At the start of the session; after a disconnection it tries again at growing intervals',
      ),
      automatic: described(
        "All'invio di un messaggio; resta aperta per autoDisconnectTimeout dopo ogni messaggio",
        'When a message is sent; it stays open for autoDisconnectTimeout after each message',
      ),
      manual: described(
        'Solo con il metodo connect; poi resta aperta allo stesso modo',
        'Only through the method connect; then it stays open in the same way',
      ),
    },
  ),
  'Sync.statusTypes': namesList(['disconnected', 'connecting', 'connected', 'disconnecting'], {
    disconnected: described('Chiusa', 'Closed'),
    connecting: described('Ancora chiusa, connessione in corso', 'Still closed, an attempt to connect runs'),
    connected: described('Aperta', 'Open'),
    disconnecting: described('Ancora aperta, disconnessione in corso', 'Still open, the disconnection runs'),
  }),
  'SyncPlugin.logLevels': namesList(['disabled', 'complete', 'verbose']),
  'SyncLog.messageTypes': namesList(['log', 'warn', 'error']),
  'WebApiEndpoint.actionTypes': namesList([
    'saveDocument',
    'loadDocument',
    'loadCollection',
    'loadChildCollection',
    'callMethod',
  ]),
  'WebApiService.actionTypes': namesList([
    'loadDocument',
    'loadCollection',
    'saveDocument',
    'loadChildCollection',
    'callMethod',
  ]),
  'Analytics.categories': namesList(['sessions', 'users', 'events', 'pageviews', 'exceptions'], {
    sessions: described('Dati di utilizzo delle sessioni', 'Usage data about sessions'),
    users: described('Dati di utilizzo degli utenti', 'Usage data about users'),
    events: described('Interazioni degli utenti', 'User interactions'),
    pageviews: described('Pagine visitate', 'Pages visited'),
    exceptions: described('Eccezioni avvenute', 'Exceptions that occurred'),
  }),
  'Analytics.lists': namesList(['apps', 'browsers', 'os', 'countries', 'languages', 'customEvents'], {
    apps: described(
      'Le applicazioni di cui il server ha dati',
      'The applications that the server has data for',
    ),
    browsers: described('I browser che il server conosce', 'The browsers that the server knows'),
    os: described('I sistemi operativi che il server conosce', 'The operating systems that the server knows'),
    countries: described('I paesi che il server conosce', 'The countries that the server knows'),
    languages: described('Le lingue che il server conosce', 'The languages that the server knows'),
    customEvents: described(
      'Gli eventi personalizzati che il server conosce',
      'The custom events that the server knows',
    ),
  }),
  'Analytics.sessions': valueList({
    groupBy: same('duration', 'weeklyUsage'),
    statsType: same('newUsers', 'returningUsers', 'allUsers'),
  }),
  'Analytics.users': valueList({
    groupBy: same('place', 'os', 'browser', 'lang', 'city'),
    statsType: same(
      'sessions',
      'sessionsPerUsers',
      'sessionsDuration',
      'interactionsPerPage',
      'interactionsPerMinute',
      'newUsers',
      'returningUsers',
      'allUsers',
      'pageviews',
      'exceptions',
      'customEvent',
    ),
  }),
  'Analytics.events': valueList({
    groupBy: same('view', 'properties'),
    statsType: same(
      'interactionsPerPage',
      'interactionsPerSession',
      'interactionsPerPageNewUsers',
      'interactionsPerPageReturningUsers',
      'interactionsPerSessionNewUsers',
      'interactionsPerSessionReturningUsers',
    ),
  }),
  'Analytics.pageviews': valueList({
    groupBy: same('view', 'navigationFlow'),
    statsType: same('duration', 'allUsers', 'newUsers', 'returningUsers', 'interactions'),
  }),
  'Analytics.exceptions': valueList({
    groupBy: same('type'),
    statsType: same(
      'totalExceptions',
      'sessions',
      'usersAffected',
      'newUsersAffected',
      'returningUsersAffected',
    ),
  }),
  'Analytics.timeUnit': namesList(['hour', 'day', 'week', 'month', 'dayHour', 'weekDay']),
  'Camera.sourceType': valueList(
    { camera: 'camera', photoLibrary: 'photolibrary', savedPhotoAlbum: 'savedphotoalbum' },
    {
      camera: inBoth('Camera'),
      photoLibrary: inBoth('Photo library'),
      savedPhotoAlbum: inBoth('Saved photo album'),
    },
  ),

  // ---- Ion widgets and names of the theme ----
  'IonMenu.menuTypes': namesList(['reveal', 'overlay']),
  'IonButtons.buttonPositions': namesList(['start', 'end']),
  'IonTabs.tabsPlacement': namesList(['top', 'bottom']),
  'IonTabs.tabsLayout': valueList({
    iconTop: 'icon-top',
    iconBottom: 'icon-bottom',
    iconLeft: 'icon-left',
    iconRight: 'icon-right',
    iconHide: 'icon-hide',
    titleHide: 'title-hide',
  }),
  'IonRow.Alignment': namesList(['start', 'center', 'end', 'stretch', 'baseline']),
  'IonRow.Justification': namesList(['start', 'center', 'end', 'around', 'between']),
  'IonCol.Sizes': valueList({
    auto: 'auto',
    fluid: 'fluid',
    c1: 1,
    c2: 2,
    c3: 3,
    c4: 4,
    c5: 5,
    c6: 6,
    c7: 7,
    c8: 8,
    c9: 9,
    c10: 10,
    c11: 11,
    c12: 12,
  }),
  'IonCardSection.SectionTypes': valueList({ Content: 'content', Header: 'header', Title: 'title' }),
  'IonText.IonTextTypes': namesList(['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'p', 'span']),
  'IonText.IonAlignment': namesList(['left', 'center', 'right']),
  'IonItem.detailType': namesList(['none', 'push']),
  'IonItem.ItemType': namesList(['default', 'header', 'divider', 'button']),
  'IonButton.iconPositions': namesList(['left', 'right', 'only']),
  'IonButton.fabPositions': namesList(['top', 'bottom']),
  'IonButton.fabAlignments': namesList(['left', 'center', 'right']),
  'IonInput.labelPositions': namesList(['fixed', 'stacked', 'floating', 'hidden']),
  'IonInput.numPadType': valueList({ None: 0, MobileOnly: 1, Always: 2 }),
  'IonAutoComplete.labelPositions': namesList(['fixed', 'stacked', 'floating', 'hidden']),
  'IonAutoComplete.backdropPosition': namesList(['none', 'combo', 'all']),
  'IonSwipe.swipeSide': namesList(['left', 'right']),
  'IonSwipe.iconPositions': namesList(['left', 'top', 'only']),
  'IonSpinner.Types': valueList({
    ios: 'ios',
    ios_small: 'ios-small',
    bubbles: 'bubbles',
    circles: 'circles',
    crescent: 'crescent',
    dots: 'dots',
  }),
  Colors: namesList(['primary', 'secondary', 'danger', 'light', 'dark', 'bright', 'vibrant']),
  Sizes: namesList(['small', 'medium', 'large']),
  Paddings: valueList({
    full: 'padding',
    horizontal: 'padding-horizontal',
    vertical: 'padding-vertical',
    top: 'padding-top',
    bottom: 'padding-bottom',
    left: 'padding-left',
    right: 'padding-right',
  }),
};
