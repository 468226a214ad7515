import type { Requirements } from '../../wire/element-config.ts';

/** What a screen with widgets of the grid family needs loaded. Its kit is a plugin of jQuery, which therefore comes first. */
export const bsRequirements: Requirements = {
  'objects/bs/family.css': { type: 'cs', name: 'bs-family' },
  'objects/wrappers/jquery.js': { type: 'jc', name: 'jquery' },
  'objects/bs/bs': { type: 'jc', name: 'bs' },
};
