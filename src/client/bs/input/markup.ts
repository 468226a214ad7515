/** What stands around a field, from its properties. Pure. */

export interface Looks {
  type: string;
  xs: number;
  sm: number;
  md: number;
  lg: number;
  formGroup: boolean;
  feedback: boolean;
  disabled: boolean;
  inline: boolean;
  height: string;
  state: string;
}

export interface Surroundings {
  /** The form shows labels beside their fields. */
  isHorizontal: boolean;
  /** The field belongs to a group. */
  isGrouped: boolean;
  /** An error shows, whatever the state is. */
  hasError?: boolean;
}

/** A node around the field. */
export interface Layer {
  kind: 'group' | 'size' | 'wrapper' | 'label';
  classes: string;
}

export interface Markup {
  /** The outermost first. */
  layers: Layer[];
  /** The classes of the field itself, of a label beside it, and of the icon that shows its state. */
  field: string;
  label: string;
  icon: string;
  /** What the group around several fields shows of this one's state. */
  group: string;
}

const sizes = ['xs', 'sm', 'md', 'lg'] as const;
const icons: Partial<Record<string, string>> = { success: 'ok', warning: 'warning', error: 'remove' };

const classes = (...words: (string | false | undefined)[]): string => words.filter(Boolean).join(' ');

/** The text of these stands in a label that holds them, too. */
export const isInsideLabel = (type?: string): boolean => type === 'radio' || type === 'checkbox';

export function markupOf(looks: Partial<Looks>, { isHorizontal, isGrouped, hasError }: Surroundings): Markup {
  const { type, formGroup, feedback, disabled, inline, height } = looks;
  const state = hasError ? 'error' : looks.state;
  const isInside = isInsideLabel(type);
  const stateWords = classes(state && `has-${state}`, feedback && 'has-feedback');
  const size = sizes.find((name) => looks[name]);
  const layers: Layer[] = [];
  if (formGroup) {
    const sized = isHorizontal && !isInside && height && `form-group-${height}`;
    layers.push({ kind: 'group', classes: classes('form-group', sized, stateWords) });
  }
  if (size) {
    const free = isHorizontal && isInside ? sizes.filter((name) => looks[name]).toReversed() : [];
    const offsets = free.map((name) => `col-${name}-offset-${12 - looks[name]!}`);
    layers.push({ kind: 'size', classes: classes(`col-${size}-${looks[size]}`, ...offsets) });
  }
  const showsState = !formGroup && !isGrouped;
  if ((isInside && !inline) || (state && showsState)) {
    layers.push({
      kind: 'wrapper',
      classes: classes(type, disabled && 'disabled', showsState && stateWords),
    });
  }
  if (isInside) layers.push({ kind: 'label', classes: inline ? `${type}-inline` : '' });
  const control = type === 'static' ? 'form-control-static' : 'form-control';
  return {
    layers,
    field: classes(!isInside && control, height && `input-${height}`),
    label: classes(isHorizontal && size && `col-${size}-${12 - looks[size]!}`, 'control-label'),
    icon: state ? `glyphicon glyphicon-${icons[state]}-sign form-control-feedback` : 'sr-only',
    group: !formGroup && isGrouped ? stateWords : '',
  };
}
