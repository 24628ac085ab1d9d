import { stat, statfs } from 'node:fs/promises'

/** As Linux numbers them: NFS, and SMB in its three versions. */
const NETWORK_TYPES = [0x6969, 0x517b, 0xfe534d42, 0xff534d42]

/** What a program provides: the drives that a file manager connects, and some USB disks. */
const FUSE = 0x65735546

/**
 * Whether others may write there without the system telling us. Windows always tells. Disks of this computer are known by the
 * number of their driver, which stands in that of the device.
 */
export async function isOnNetwork(path: string, platform = process.platform): Promise<boolean> {
  if (platform === 'darwin') return (await stat(path)).dev >>> 24 !== (await stat('/')).dev >>> 24
  if (platform !== 'linux') return false
  const { type } = await statfs(path)
  return type === FUSE ? (((await stat(path)).dev >>> 8) & 0xfff) === 0 : NETWORK_TYPES.includes(type)
}
