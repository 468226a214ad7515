/**
 * An amount as the app's screens show it: two decimals, and a point before them as between the thousands. An exact half is
 * rounded away from zero; an amount that is missing counts as 0.
 */
export function formatAmount(amount: number | null | undefined): string {
  const [whole, decimals] = (amount || 0).toFixed(2).split('.');
  return `${whole!.replace(/\B(?=(\d{3})+$)/g, '.')}.${decimals}`;
}
