import { isIPv6 } from 'node:net'

/**
 * Whom an address stands for when callers are counted. One machine has all addresses of its IPv6 network (/64), and takes
 * another one each day, so the network counts. IPv4 addresses count whole, also where they are written `::ffff:1.2.3.4`.
 */
export function networkOf(ip: string): string {
  if (!isIPv6(ip) || ip.includes('.')) return ip
  const [start = [], end] = ip.split('::').map(groups => groups.split(':').filter(Boolean))
  const groups = end ? [...start, ...Array<string>(8 - start.length - end.length).fill('0'), ...end] : start
  return groups.slice(0, 4).join(':')
}
