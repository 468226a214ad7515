/** The datatypes stand in the core, whose locale converts between them; the data layer's code finds them here. */
export {
  classDT,
  DataTypeClasses,
  DataTypes,
  type DataType,
  type DataTypeClass,
} from '../../core/locale/datatypes.ts';

/** The stores that a phone offers; with "None" a database class has no local database. */
export const DriverTypes = { WebSQL: 'WebSQL', Native: 'Native', None: 'None' } as const;

export type DriverType = keyof typeof DriverTypes;
