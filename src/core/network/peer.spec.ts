/*
 * Pins down how a peer is read from an address or a record, how its `url` is derived from the
 * parts, and what makes two peers equal. The last table covers the lenient reader, which gives
 * nothing where `parseUrl` would throw.
 */
import { Peer, readPeer } from './peer';

describe('Peer', () => {
  // A port is kept unless it is the scheme's default, so 80 stays with https. A secure web socket
  // address counts as https.
  it.each([
    ['https://node.example.org/', 'https://node.example.org', 'node.example.org'],
    ['http://node:4210/peer/', 'http://node:4210/peer', 'node:4210'],
    ['https://node:80', 'https://node:80', 'node:80'],
    ['wss://node', 'https://node', 'node'],
    ['http://[::1]:8080', 'http://[::1]:8080', '[::1]:8080'],
  ])('reads the address %s', (text, url, hostAndPort) => {
    expect(Peer.parseUrl(text)).toMatchObject({ url, hostAndPort });
  });

  it('refuses a text that is not an absolute address', () => {
    expect(() => Peer.parseUrl('node.example.org')).toThrow();
  });

  // Port 443 alone switches to https and then vanishes from the address. An IPv4 address wins over
  // an IPv6 one, which gets brackets.
  it.each([
    [{ host: 'node', port: 443 }, 'https://node'],
    [{ dns: 'node', port: '80' }, 'http://node'],
    [{ ipv4: '10.0.0.1', ipv6: 'fe80::1', port: 8080 }, 'http://10.0.0.1:8080'],
    [{ ipv6: 'fe80::1', port: 8080, path: '/peer' }, 'http://[fe80::1]:8080/peer'],
  ])('is made of %o', (source, url) => {
    expect(Peer.fromObject(source).url).toBe(url);
  });

  it('equals another one by address and public key, and forgets in its copy what a probe learned', () => {
    const peer = Peer.fromObject({ dns: 'node', pubkey: 'abc' });
    peer.status = 'UP';
    expect(peer.clone().status).toBeUndefined();
    expect(peer.clone().equals(peer)).toBe(true);
    expect(peer.equals(Peer.fromObject({ dns: 'node' }))).toBe(false);
  });
});

it.each([
  [' https://sea.example.org/peer/ ', 'https://sea.example.org/peer'],
  ['HTTP://10.0.0.7:8080', 'http://10.0.0.7:8080'],
  ['abc', undefined],
  ['/', undefined],
  ['localhost:8080', undefined],
  ['ftp://sea.example.org', undefined],
  ['http://', undefined],
  ['http:///peer', undefined],
  ['http://a b', undefined],
  ['', undefined],
])('reads the address "%s" as %s', (address, url) => {
  expect(readPeer(address)?.url).toBe(url);
});
