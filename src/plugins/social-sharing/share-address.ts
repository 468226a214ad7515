import { networks } from '../settings.ts';

export type Network = keyof typeof networks.sharing;

export interface Shared {
  message?: string | null;
  url?: string | null;
  files?: string[] | null;
}

/** The signs that have a meaning in addresses stay as they are, so an "&" ends what the network gets. */
const encoded = (text?: string | null): string =>
  encodeURI(`${text || ''}`.replace(/[\ud800-\udfff]/gu, '\ufffd'));

/** The network's page on which somebody shares a link, or else the first file, with a message. */
export function shareAddress(network: Network, { message: text, url, files }: Shared): string {
  const [link, message] = [encoded(url || files?.[0]), encoded(text)];
  const withMessage = (name: string): string => (message ? name + message : '');
  const paths: Record<Network, string> = {
    facebook: `/sharer/sharer.php?u=${link}`,
    twitter: `/intent/tweet?${link ? `url=${link}${withMessage('&text=')}` : withMessage('status=')}`,
    linkedin: `/shareArticle?mini=true&url=${link}${withMessage('&summary=')}`,
    googleplus: `/share?url=${link}`,
  };
  return networks.sharing[network] + paths[network];
}
