import type { MainFrame } from './main-frame.ts';

export interface ClientProperties {
  settings: Record<string, unknown>;
  client: 'owner' | 'guest';
}
export function setClientProperties(_frame: MainFrame, _content: ClientProperties): void {}
export function setWebRTCProperties(_frame: MainFrame, _settings: Record<string, unknown>): void {}
export function callOwner(_frame: MainFrame, _peerId: string): void {}
export function closeGuest(_frame: MainFrame): void {}
export function closeOwnerRtc(_frame: MainFrame): void {}
export function restoreCall(_frame: MainFrame): void {}
export function setPhDevice(_frame: MainFrame, _content: { device?: unknown }): void {}
