/** What we use of the calendar library. The types that it brings need those of jQuery; this file of it has none beside it. */
declare module 'fullcalendar/dist/fullcalendar.min.js' {
  import type { Moment } from 'moment';

  export interface LibraryEvent {
    id: string | number;
    title: string;
    start: Moment;
    end: Moment | null;
  }
  /** Of jQuery. */
  export interface LibraryPress {
    originalEvent?: Event;
  }
  export class Calendar {
    constructor(node: object, options: Record<string, unknown>);
    render(): void;
    destroy(): void;
    option(name: string, value: unknown): void;
    refetchEvents(): void;
    getDate(): Moment;
    gotoDate(date: Date): void;
    changeView(name: string): void;
    isValidViewType(name: string): boolean;
    prev(): void;
    next(): void;
    prevYear(): void;
    nextYear(): void;
    today(): void;
  }
  /** Brings texts for a language, and makes it the default. */
  export function locale(code: string, texts?: object): void;
}
