/** The devices as which a page shows an app. */
export interface DeviceSize {
  type: string;
  /** Pixels; a desktop fills its place. */
  width?: number;
  height?: number;
}

export const devices = (phoneHeight: number): readonly DeviceSize[] => [
  { type: 'smartphone-vertical', width: 320, height: phoneHeight },
  { type: 'smartphone-horizontal', width: phoneHeight, height: 320 },
  { type: 'tablet-vertical', width: 768, height: 1024 },
  { type: 'tablet-horizontal', width: 1024, height: 768 },
  { type: 'desktop' },
];

/** The device of that type; the first one when there is none. */
export const indexOf = (list: readonly DeviceSize[], type: string): number =>
  Math.max(
    list.findLastIndex((device) => device.type === type),
    0,
  );

/** The device as the app's own side knows it. */
export function viewportOf({ type }: DeviceSize): { devicetype: string; orientation: string } {
  const [devicetype = '', orientation = ''] = type === 'desktop' ? ['none'] : type.split('-');
  return { devicetype, orientation };
}
