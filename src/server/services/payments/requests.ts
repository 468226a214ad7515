/**
 * The requests to the payment service: operation to verb, path and the arguments in the caller's order. An argument that the
 * path does not name holds the request's parameters.
 */
export type PaymentRequest = readonly [verb: 'GET' | 'POST' | 'DELETE', path: string, ...args: string[]];

/**
 * send in stripe.ts pairs the names after the path with the caller's arguments by position, so
 * their order is the signature, even where the path has another: getApplicationFeeRefund takes the
 * refund first and the fee second. The names options, newProperties, metadata and atPeriodEnd have
 * types of their own, and any other name is typed as an id. A name such as customer in
 * createSubscription, which is neither in the path nor a record of parameters, reaches the service
 * only through the table fixed in stripe.ts. The const assertion keeps each tuple's literals, from
 * which the argument types are computed.
 */
export const requests = {
  createPayToken: ['POST', 'tokens', 'options'],
  getPayToken: ['GET', 'tokens/:token', 'token'],

  createCustomer: ['POST', 'customers', 'options'],
  getCustomer: ['GET', 'customers/:customer', 'customer'],
  updateCustomer: ['POST', 'customers/:customer', 'customer', 'newProperties'],
  getCustomerList: ['GET', 'customers', 'options'],
  deleteCustomer: ['DELETE', 'customers/:customer', 'customer'],
  deleteCustomerDiscount: ['DELETE', 'customers/:customer/discount', 'customer'],

  createPaymentSource: ['POST', 'customers/:customer/sources', 'customer', 'options'],
  getPaymentSource: ['GET', 'customers/:customer/cards/:card', 'customer', 'card'],
  updatePaymentSource: ['POST', 'customers/:customer/cards/:card', 'customer', 'card', 'newProperties'],
  getPaymentSourceList: ['GET', 'customers/:customer/cards', 'customer'],
  deletePaymentSource: ['DELETE', 'customers/:customer/cards/:card', 'customer', 'card'],

  createPayment: ['POST', 'charges', 'options'],
  getPayment: ['GET', 'charges/:charge', 'charge'],
  updatePayment: ['POST', 'charges/:charge', 'charge', 'newProperties'],
  getPaymentList: ['GET', 'charges', 'options'],
  confirmPayment: ['POST', 'charges/:charge/capture', 'charge'],

  createPlan: ['POST', 'plans', 'options'],
  getPlan: ['GET', 'plans/:plan', 'plan'],
  updatePlan: ['POST', 'plans/:plan', 'plan', 'newProperties'],
  getPlanList: ['GET', 'plans', 'options'],
  deletePlan: ['DELETE', 'plans/:plan', 'plan'],

  createSubscription: ['POST', 'subscriptions', 'customer', 'options'],
  getSubscription: ['GET', 'subscriptions/:subscription', 'subscription'],
  updateSubscription: ['POST', 'subscriptions/:subscription', 'subscription', 'newProperties'],
  getSubscriptionList: ['GET', 'subscriptions', 'options'],
  deleteSubscription: ['DELETE', 'subscriptions/:subscription', 'subscription', 'atPeriodEnd'],
  deleteSubscriptionDiscount: ['DELETE', 'subscriptions/:subscription/discount', 'subscription'],

  createInvoice: ['POST', 'invoices', 'options'],
  getInvoice: ['GET', 'invoices/:invoice', 'invoice'],
  updateInvoice: ['POST', 'invoices/:invoice', 'invoice', 'newProperties'],
  getInvoiceList: ['GET', 'invoices', 'options'],
  getInvoiceLines: ['GET', 'invoices/:invoice/lines', 'invoice', 'options'],
  getUpcomingInvoice: ['GET', 'invoices/upcoming', 'customer', 'options'],
  payInvoice: ['POST', 'invoices/:invoice/pay', 'invoice'],

  createInvoiceItem: ['POST', 'invoiceitems', 'options'],
  getInvoiceItem: ['GET', 'invoiceitems/:item', 'item'],
  updateInvoiceItem: ['POST', 'invoiceitems/:item', 'item', 'newProperties'],
  getInvoiceItemList: ['GET', 'invoiceitems', 'options'],
  deleteInvoiceItem: ['DELETE', 'invoiceitems/:item', 'item'],

  createCoupon: ['POST', 'coupons', 'options'],
  getCoupon: ['GET', 'coupons/:coupon', 'coupon'],
  updateCoupon: ['POST', 'coupons/:coupon', 'coupon', 'newProperties'],
  getCouponList: ['GET', 'coupons', 'options'],
  deleteCoupon: ['DELETE', 'coupons/:coupon', 'coupon'],

  createRefund: ['POST', 'refunds', 'charge', 'options'],
  getRefund: ['GET', 'refunds/:refund', 'refund'],
  updateRefund: ['POST', 'refunds/:refund', 'refund', 'newProperties'],
  getRefundsList: ['GET', 'refunds', 'options'],

  createPayout: ['POST', 'payouts', 'options'],
  getPayout: ['GET', 'payouts/:payout', 'payout'],
  updatePayout: ['POST', 'payouts/:payout', 'payout', 'newProperties'],
  getPayoutList: ['GET', 'payouts', 'options'],
  cancelPayout: ['POST', 'payouts/:payout/cancel', 'payout'],

  createAccount: ['POST', 'accounts', 'options'],
  getAccount: ['GET', 'accounts/:account', 'account'],
  updateAccount: ['POST', 'accounts/:account', 'account', 'newProperties'],
  getAccountsList: ['GET', 'accounts', 'options'],
  deleteAccount: ['DELETE', 'accounts/:account', 'account'],
  rejectAccount: ['POST', 'accounts/:account/reject', 'account', 'options'],
  createLoginLink: ['POST', 'accounts/:account/login_links', 'account'],

  getApplicationFee: ['GET', 'application_fees/:fee', 'fee'],
  getApplicationFeesList: ['GET', 'application_fees', 'options'],

  createApplicationFeeRefund: ['POST', 'application_fees/:fee/refunds', 'fee', 'options'],
  getApplicationFeeRefund: ['GET', 'application_fees/:fee/refunds/:refund', 'refund', 'fee'],
  updateApplicationFeeRefund: ['POST', 'application_fees/:fee/refunds/:refund', 'refund', 'fee', 'metadata'],
  getApplicationFeeRefundsList: ['GET', 'application_fees/:fee/refunds', 'fee', 'options'],

  getCountrySpec: ['GET', 'country_specs/:country', 'country'],
  getCountrySpecsList: ['GET', 'country_specs', 'options'],

  createBankAccount: ['POST', 'accounts/:account/external_accounts', 'account', 'options'],
  getBankAccount: ['GET', 'accounts/:account/external_accounts/:bank', 'account', 'bank'],
  updateBankAccount: ['POST', 'accounts/:account/external_accounts/:bank', 'account', 'bank', 'metadata'],
  getBankAccountsList: ['GET', 'accounts/:account/external_accounts', 'account', 'options'],
  deleteBankAccount: ['DELETE', 'accounts/:account/external_accounts/:bank', 'account', 'bank'],

  createCardAccount: ['POST', 'accounts/:account/external_accounts', 'account', 'options'],
  getCardAccount: ['GET', 'accounts/:account/external_accounts/:card', 'account', 'card'],
  updateCardAccount: [
    'POST',
    'accounts/:account/external_accounts/:card',
    'account',
    'card',
    'newProperties',
  ],
  getCardsAccountList: ['GET', 'accounts/:account/external_accounts', 'account', 'options'],
  deleteCardAccount: ['DELETE', 'accounts/:account/external_accounts/:card', 'account', 'card'],

  createTransfer: ['POST', 'transfers', 'options'],
  getTransfer: ['GET', 'transfers/:transfer', 'transfer'],
  updateTransfer: ['POST', 'transfers/:transfer', 'transfer', 'newProperties'],
  getTransfersList: ['GET', 'transfers', 'options'],

  createTransferReversal: ['POST', 'transfers/:transfer/reversals', 'transfer', 'options'],
  getTransferReversal: ['GET', 'transfers/:transfer/reversals/:reversal', 'transfer', 'reversal'],
  updateTransferReversal: [
    'POST',
    'transfers/:transfer/reversals/:reversal',
    'transfer',
    'reversal',
    'newProperties',
  ],
  getTransfersReversalsList: ['GET', 'transfers/:transfer/reversals', 'transfer', 'options'],
} as const satisfies Record<string, PaymentRequest>;

/**
 * The union of the keys above, so an added entry becomes an operation of Stripe without further
 * code: its type is mapped from this union, and its method is made from Object.keys(requests). The
 * table fixed and the comparison with 'createPayment' in stripe.ts are checked against it too, so
 * renaming an entry there is a compile error until both agree. What the types don't check is that
 * an id in a path is also among the argument names; a test in stripe.test.ts does that.
 */
export type PaymentName = keyof typeof requests;
