import { expect, test } from 'vitest';
import { changeType, pageStep } from './page-animation.ts';

/** A frame of 300 x 200 px; the page that enters stands below the other, as pages do in the flow. */
const stepsOf = (type: string, isForward: boolean): string[] => {
  const frame = { width: 300, height: 200, x: 0 };
  return [false, true].map((enters) => {
    const role = { enters, isLater: enters === isForward };
    const { from, to } = pageStep(changeType({ type }), role, { ...frame, y: enters ? 50 : 0 });
    return [from, to].map((state) => Object.values(state).join(' ')).join(' > ');
  });
};
const at = (x: number, y = 0): string => `translate3d(${x}px, ${y}px, 0px)`;

test.each([
  ['slide', true, `${at(0)} > ${at(-300)}`, `${at(300, -50)} > ${at(0, -50)}`],
  ['slide', false, `${at(0)} > ${at(300)}`, `${at(-300, -50)} > ${at(0, -50)}`],
  ['vertical', true, `${at(0)} > ${at(0, -200)}`, `${at(0, 150)} > ${at(0, -50)}`],
  [
    'flip',
    true,
    `${at(0)} rotateY(0deg) > ${at(0)} rotateY(-180deg)`,
    `${at(0, -50)} rotateY(180deg) > ${at(0, -50)} rotateY(0deg)`,
  ],
  [
    'vflip',
    false,
    `${at(0)} rotateX(0deg) > ${at(0)} rotateX(-180deg)`,
    `${at(0, -50)} rotateX(180deg) > ${at(0, -50)} rotateX(0deg)`,
  ],
  [
    'parallax',
    true,
    `${at(0)} 1 brightness(100%) > ${at(-99)} 0.9 brightness(90%)`,
    `${at(300, -50)} > ${at(0, -50)}`,
  ],
  [
    'parallax',
    false,
    `${at(0)} 1 > ${at(300)} 0.9`,
    `${at(-99, -50)} brightness(90%) > ${at(0, -50)} brightness(100%)`,
  ],
  [
    'zoomout',
    true,
    `${at(0)} > ${at(-300)}`,
    `${at(0, -50)} scale(0.8) 0.9 brightness(90%) > ${at(0, -50)} scale(1) 1 brightness(100%)`,
  ],
  ['anything', true, `${at(0)} 1 > ${at(0)} 0`, `${at(0, -50)} 0 > ${at(0, -50)} 1`],
])('%s, forward: %s', (type, isForward, leaving, entering) => {
  expect(stepsOf(type, isForward)).toEqual([leaving, entering]);
});

test.each([
  [{ type: 'slide', from: 'top' }, 'vertical'],
  [{ type: 'slide', from: 'left' }, 'slide'],
  [{ type: 'flip', rotation: 'vertical' }, 'vflip'],
  [{ type: 'toString' }, 'fade'],
  [{}, 'fade'],
])('%j is played as %s', (definition, type) => {
  expect(changeType(definition)).toBe(type);
});
