/** What the service and the endpoints of other servers both speak of. */

export const actionTypes = {
  saveDocument: 'saveDocument',
  loadDocument: 'loadDocument',
  loadCollection: 'loadCollection',
  loadChildCollection: 'loadChildCollection',
  callMethod: 'callMethod',
} as const;

export type ActionType = keyof typeof actionTypes;

/** Of "CVDB.Evento" the "Evento". */
export const lastPart = (name: string): string => name.split('.').at(-1)!;
