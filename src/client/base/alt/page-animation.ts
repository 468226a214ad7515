import type { AnimationState, TriggeredAnimation } from '../../../shared/wire/animation.ts';

/** How one page takes the place of another: pure tables. */

/** What makes a page look different while the other one shows. */
interface Pose {
  /** Parts of the frame's size. */
  x?: number;
  y?: number;
  /** Degrees. */
  rotateX?: number;
  rotateY?: number;
  scale?: number;
  opacity?: number;
  /** Percent. */
  brightness?: number;
}

const inPlace: Required<Pose> = {
  x: 0,
  y: 0,
  rotateX: 0,
  rotateY: 0,
  scale: 1,
  opacity: 1,
  brightness: 100,
};

/**
 * Where the earlier and the later of two pages, by their order in the container, are while the other one shows. Whoever
 * enters comes from there, whoever leaves goes there, so going back is going forward played backwards.
 */
const away = {
  slide: [{ x: -1 }, { x: 1 }],
  vertical: [{ y: -1 }, { y: 1 }],
  flip: [{ rotateY: -180 }, { rotateY: 180 }],
  vflip: [{ rotateX: 180 }, { rotateX: -180 }],
  parallax: [{ x: -0.33, brightness: 90 }, { x: 1 }],
  zoomout: [{ x: -1 }, { scale: 0.8, opacity: 0.9, brightness: 90 }],
  fade: [{ opacity: 0 }, { opacity: 0 }],
} satisfies Record<string, [earlier: Pose, later: Pose]>;

export type ChangeType = keyof typeof away;

/** The type of a definition; one that nobody knows fades. */
export function changeType({ type, from, rotation }: Partial<TriggeredAnimation>): ChangeType {
  if (type === 'slide' && (from === 'top' || from === 'bottom')) return 'vertical';
  if (type === 'flip' && rotation === 'vertical') return 'vflip';
  return type !== undefined && Object.hasOwn(away, type) ? (type as ChangeType) : 'fade';
}

/** Which of the two pages it is. */
export interface Role {
  enters: boolean;
  /** It stands behind the other one in the container. */
  isLater: boolean;
}

export interface Frame {
  width: number;
  height: number;
  /** Px from the place in which the page will show to the one that it has beside the other page. */
  x: number;
  y: number;
}

/** The start and the end of a page's way. */
export function pageStep(
  type: ChangeType,
  { enters, isLater }: Role,
  frame: Frame,
): { from: AnimationState; to: AnimationState } {
  const pose: Pose = { ...away[type][isLater ? 1 : 0] };
  if (type === 'parallax' && !enters) pose.opacity = 0.9;
  const rest = Object.fromEntries(Object.keys(pose).map((name) => [name, inPlace[name as keyof Pose]]));
  const [outside, inside] = [stateOf(pose, frame), stateOf(rest, frame)];
  return enters ? { from: outside, to: inside } : { from: inside, to: outside };
}

/** Both ends of a way have the same functions in the same order, so the page turns the way it is told. */
function stateOf(pose: Pose, frame: Frame): AnimationState {
  const { x = 0, y = 0, rotateX, rotateY, scale, opacity, brightness } = pose;
  let transform = moveTo(x * frame.width - frame.x, y * frame.height - frame.y);
  if (rotateX !== undefined) transform += ` rotateX(${rotateX}deg)`;
  if (rotateY !== undefined) transform += ` rotateY(${rotateY}deg)`;
  if (scale !== undefined) transform += ` scale(${scale})`;
  const state: AnimationState = { style_transform: transform };
  if (opacity !== undefined) state['style_opacity'] = String(opacity);
  if (brightness !== undefined) state['style_filter'] = `brightness(${brightness}%)`;
  return state;
}

/** Px, rounded so that no page gets a place in powers of ten. */
export const moveTo = (x: number, y: number): string =>
  `translate3d(${Math.round(x * 100) / 100}px, ${Math.round(y * 100) / 100}px, 0px)`;
