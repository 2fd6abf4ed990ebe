/*
 * Feeds `hasDefaultRoute` made-up routing tables in the kernel's two formats.
 */
import { expect, test } from 'vitest';
import { hasDefaultRoute } from './network.ts';

/**
 * The kernel prints these addresses as hex in the machine's byte order: on little-endian,
 * `000200C0` is 192.0.2.0.
 */
const ipv4 = (destination: string, flags: string, mask: string) =>
  `Iface\tDestination\tGateway\tFlags\tRefCnt\tUse\tMetric\tMask\nwlan0\t${destination}\t010200C0\t${flags}\t0\t0\t0\t${mask}\t0\t0\t0\n`;
const ipv6 = (prefix: string, flags: string, device: string) =>
  `${'0'.repeat(32)} ${prefix} ${'0'.repeat(32)} 00 ${'0'.repeat(32)} 00000400 00000005 00000000 ${flags}     ${device}\n`;

test('only a way out of the machine and its own networks counts as online', () => {
  // In turn for IPv4: a default route, a local network, and a default route whose flags contain
  // 0x200, which marks it as rejecting.
  const cases: [string, string, boolean][] = [
    [ipv4('00000000', '0003', '00000000'), '', true],
    [ipv4('000200C0', '0001', '00FFFFFF'), '', false],
    [ipv4('00000000', '0203', '00000000'), '', false],
    ['', ipv6('00', '00000003', 'wlan0'), true],
    ['', ipv6('00', '00200200', 'lo'), false],
    ['', ipv6('40', '00000001', 'wlan0'), false],
    ['', '', false],
  ];
  for (const [four, six, online] of cases) expect(hasDefaultRoute(four, six), four + six).toBe(online);
});
