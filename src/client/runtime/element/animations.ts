import type { Element } from './element.ts';

export function attachAnimations(_element: Element, _definitions: unknown[]): void {}
export function addChangeTrigger(_element: Element, _name: string): void {}
export function onAnimationTrigger(_element: Element, _event: Event | undefined, _trigger: string): void {}
export function onEndAnimation(_element: Element, ..._report: unknown[]): void {}
export function executeRipple(_element: Element, ..._options: unknown[]): void {}
export function playAnimation(_element: Element, _animation: unknown): void {}
export function revertAnimation(_element: Element, _animation?: unknown): void {}
export function pauseAnimation(_element: Element): void {}
export function stopAnimation(_element: Element): void {}
export function resumeAnimation(_element: Element): void {}
export function resetAnimation(_element: Element): void {}
