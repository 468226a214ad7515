/** The options of the calendar library, in groups, with the values that the designer of a screen sees at first. */
export const catalogue = {
  global: {
    header: { left: 'title', center: '', right: 'today prev,next' },
    buttonIcons: {
      prev: 'left-single-arrow',
      next: 'right-single-arrow',
      prevYear: 'left-double-arrow',
      nextYear: 'right-double-arrow',
    },
    theme: false,
    themeButtonIcons: {
      prev: 'circle-triangle-w',
      next: 'circle-triangle-e',
      prevYear: 'seek-prev',
      nextYear: 'seek-next',
    },
    firstDay: 0,
    isRTL: false,
    weekends: true,
    hiddenDays: [],
    fixedWeekCount: true,
    weekNumbers: false,
    weekNumberCalculation: 'local',
    businessHours: false,
    height: 'auto',
    contentHeight: 'auto',
    aspectRatio: 1.35,
    eventLimit: false,
    eventLimitClick: 'popover',
    defaultView: 'month',
    defaultDate: '2014-05-01',
    lang: 'en',
    timeFormat: 'H:mm',
    selectable: false,
    selectHelper: false,
    unselectAuto: true,
    unselectCancel: '',
    selectOverlap: true,
    selectConstraint: '',
  },
  event: {
    eventColor: '#3a87ad',
    eventBackgroundColor: '#3a87ad',
    eventBorderColor: '#3a87ad',
    eventTextColor: '#FFFFFF',
    nextDayThreshold: '09:00:00',
    editable: false,
    eventOverlap: true,
  },
  agenda: {
    allDaySlot: true,
    allDayText: 'all-day',
    axisFormat: 'h(:mm)a',
    slotDuration: '00:30:00',
    snapDuration: '00:30:00',
    scrollTime: '06:00:00',
    minTime: '00:00:00',
    maxTime: '24:00:00',
    slotEventOverlap: true,
  },
} as const;

/** Options that today's library has under another name. */
export const newNames: Readonly<Record<string, string>> = { lang: 'locale', axisFormat: 'slotLabelFormat' };

const texts = (
  today: string,
  month: string,
  week: string,
  day: string,
  allDayText: string,
  eventLimitText: string,
): object => ({ buttonText: { today, month, week, day }, allDayText, eventLimitText });

/** What the library says in the languages of the date library; its own files for them would replace the page's dates. */
export const languages: Readonly<Record<string, object>> = {
  de: texts('Heute', 'Monat', 'Woche', 'Tag', 'Ganztägig', 'weitere'),
  es: texts('Hoy', 'Mes', 'Semana', 'Día', 'Todo el día', 'más'),
  fr: texts("Aujourd'hui", 'Mois', 'Semaine', 'Jour', 'Toute la journée', 'en plus'),
  it: texts('Oggi', 'Mese', 'Settimana', 'Giorno', 'Tutto il giorno', 'altri'),
};
