import type { Requirements } from '../../wire/element-config.ts';

/** What a screen with widgets of the material family needs loaded. */
export const mdRequirements: Requirements = {
  'objects/md/family.css': { type: 'cs', name: 'md-family' },
  'objects/md/md': { type: 'jc', name: 'md' },
};
