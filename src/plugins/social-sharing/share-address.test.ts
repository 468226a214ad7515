import { expect, test } from 'vitest';
import { shareAddress, type Network, type Shared } from './share-address.ts';

const both = { url: 'https://club.it/è?a=1&b', message: 'Giro #7 & più' };

test.each<[Network, Shared, string]>([
  ['facebook', both, '/sharer/sharer.php?u=https://club.it/%C3%A8?a=1&b'],
  ['facebook', {}, '/sharer/sharer.php?u='],
  ['twitter', both, '/intent/tweet?url=https://club.it/%C3%A8?a=1&b&text=Giro%20#7%20&%20pi%C3%B9'],
  ['twitter', { message: 'Ciao' }, '/intent/tweet?status=Ciao'],
  ['twitter', {}, '/intent/tweet?'],
  [
    'linkedin',
    { files: ['f1', 'f2'], message: 'm\ud800' },
    '/shareArticle?mini=true&url=f1&summary=m%EF%BF%BD',
  ],
  ['linkedin', { url: 'u', files: ['f'], message: null }, '/shareArticle?mini=true&url=u'],
  ['googleplus', both, '/share?url=https://club.it/%C3%A8?a=1&b'],
])('%s %j', (network, shared, address) => {
  expect(shareAddress(network, shared)).toMatch(/^https:\/\/[\w.]+\//);
  expect(shareAddress(network, shared).replace(/^https:\/\/[\w.]+/, '')).toBe(address);
});
