import '../../assets/material-kit/material.js';

/** The scripts of the material kit, which give nodes a behaviour by their classes. */

interface ComponentHandler {
  upgradeElement(node: HTMLElement): void;
  downgradeElements(nodes: HTMLElement[]): void;
}
const { componentHandler: kit } = globalThis as unknown as { componentHandler: ComponentHandler };

document.documentElement.classList.add('mdl-js'); // what the kit's sheet asks for; it sets it while the page loads only

export const upgrade = (node: HTMLElement): void => kit.upgradeElement(node);

/** The kit keeps all nodes that it has upgraded until it is told that they go. */
export const downgrade = (node: HTMLElement): void =>
  kit.downgradeElements([node, ...node.querySelectorAll<HTMLElement>('[data-upgraded]')]);
