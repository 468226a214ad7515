import type { Button } from '../base/simple.ts';

/** A button that takes a card payment. Its event "onPay" tells the token of the payment service. */
export interface StripeButton extends Button {
  /** The public key of the account. */
  key: string;
  /** The address of a picture. */
  logo: string;
  title: string;
  text: string;
  /** In the smallest unit of the currency. */
  amount: number;
  currency: string;
  email: string;
  panelLabel: string;
  allowRememberMe: boolean;
}
