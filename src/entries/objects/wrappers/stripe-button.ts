import '../../../client/wrappers/stripe-button.ts';
