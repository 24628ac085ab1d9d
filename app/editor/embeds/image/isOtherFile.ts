import { imageFile, isSafeAddress } from '@/shared/pageHtml/patterns'

/** Whether a picture's address names a file of the vault that only other programs can show, such as "paper.pdf#page=2". */
export function isOtherFile(address: string): boolean {
  const names = [address, address.split(/[?#]/, 1)[0]!]
  const isPath = isSafeAddress(address) && !/^[a-z][\w+.-]*:/i.test(address)
  const isFile = isPath && names.some(name => /\.\w+$/.test(name))
  return isFile && !names.some(name => imageFile.test(name))
}
