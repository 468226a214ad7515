import type { MDButton, MDCard, MDCardSection } from './md/buttons.ts';

/** The family of the material kit. */
export interface MDWidgets {
  MDButton: MDButton;
  MDCard: MDCard;
  MDCardSection: MDCardSection;
}
