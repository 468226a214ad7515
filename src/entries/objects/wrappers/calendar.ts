import '../../../client/wrappers/calendar/calendar.ts';
