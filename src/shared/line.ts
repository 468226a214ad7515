/**
 * The line to which a network address belongs, for counting what comes from there. An IPv6 line has as many addresses as
 * somebody may want to use up, and they begin alike.
 */
export function lineOf(address: string): string {
  if (!address.includes(':') || /^::ffff:[\d.]+$/i.test(address)) return address.replace(/^::ffff:/i, '');
  const [before = '', after] = address.split('::');
  const groups = before ? before.split(':') : [];
  if (after !== undefined) {
    const last = after ? after.split(':') : [];
    while (groups.length + last.length < 8) groups.push('0');
    groups.push(...last);
  }
  const network = groups.slice(0, 4).map((group) => Number.parseInt(group, 16).toString(16));
  return `${network.join(':')}::/64`;
}
