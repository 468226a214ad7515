/** The launcher's page changes by the classes of its elements alone. One that is missing is passed over. */

export const setClass = (id: string, name: string, isOn: boolean): void =>
  void document.getElementById(id)?.classList.toggle(name, isOn);
export const ac = (id: string, name: string): void => setClass(id, name, true);
export const rc = (id: string, name: string): void => setClass(id, name, false);

/** What the configuration turns off stays hidden, whatever page is shown: its container has a style of its own. */
export function offer(id: string, isOffered: boolean): void {
  document.getElementById(id)?.style.setProperty('display', isOffered ? '' : 'none');
}

export const onTap = (id: string, act: (event: Event) => unknown): void =>
  document.getElementById(id)?.addEventListener('click', (event) => void act(event));

const fieldOf = (id: string): HTMLInputElement | null => document.querySelector<HTMLInputElement>(`#${id}`);
/** What somebody has typed into a field. */
export const valueOf = (id: string): string => fieldOf(id)?.value.trim() ?? '';
export const isTicked = (id: string): boolean => fieldOf(id)?.checked ?? false;
export function fill(id: string, value: string): void {
  const field = fieldOf(id);
  if (field) field.value = value;
}
