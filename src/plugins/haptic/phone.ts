import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import type { AndroidEffect, IPhoneEffect } from '../../web/phone/common-services.ts';

/** By type, and where that counts by style. Each phone knows only its own; anything else gives nothing. */
const iPhoneEffects = new Map<string, IPhoneEffect>([
  ['selection', 'selection'],
  ['gestureSelection start', 'gestureSelectionStart'],
  ['gestureSelection changed', 'gestureSelectionChanged'],
  ['gestureSelection end', 'gestureSelectionEnd'],
  ['boom weak', 'weakBoom'],
  ['boom strong', 'strongBoom'],
  ['burst', 'burst'],
]);
const androidEffects = new Map<string, AndroidEffect>([
  ['acoustic', 'click'],
  ['virtualkey', 'VIRTUAL_KEY'],
  ['longpress', 'LONG_PRESS'],
  ['keyboardtap', 'KEYBOARD_TAP'],
]);

const commands = {
  feedback({ type, style }: { type: string; style?: string }) {
    const { iPhone, android } = phone.haptics;
    const effect = iPhoneEffects.get(type) ?? iPhoneEffects.get(`${type} ${style}`);
    if (type === 'notification') iPhone?.('notification', { type: style });
    else if (type === 'impact') iPhone?.('impact', { style });
    else if (effect) iPhone?.(effect);
    const kind = androidEffects.get(type);
    if (kind) android?.(kind);
  },
} satisfies Commands<'haptic'>;
bridges['Haptic'] = { commands };
