/** The launcher's page changes by the classes of its elements alone. One that is missing is passed over. */

export const ac = (id: string, name: string): void => document.getElementById(id)?.classList.add(name);
export const rc = (id: string, name: string): void => document.getElementById(id)?.classList.remove(name);
