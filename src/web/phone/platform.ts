import { phone } from './host.ts';

const isPlatform = (name: string): boolean => phone.device.read().platform.toLowerCase() === name;

export const isIPhone = (): boolean => isPlatform('ios');
export const isAndroid = (): boolean => isPlatform('android');
