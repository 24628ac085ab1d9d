import { partition } from 'lodash-es'
import { findNamedFile } from './linkedFiles'
import { findImageByName, type NamedImage } from './pictures'

type Picture = NamedImage & { filepath?: string | null }

interface Page {
  id?: string
  filepath?: string | null
}

/**
 * The picture that an address in a page means, such as "img/bay.png": the one at exactly that path, else the nearest whose
 * path ends so. Of pictures without a file only the names are compared.
 */
export function findMeantPicture<Known extends Picture>(
  address: string,
  pictures: readonly Known[],
  page: Page | null | undefined,
  vaultFolder: string | null | undefined,
): Known | undefined {
  if (/^[a-z]+:/i.test(address)) return undefined
  const [files, others] = partition(pictures, ({ filepath }) => filepath)
  const findBy = (by: 'address' | 'name') =>
    findNamedFile({ by, target: address, isPicture: true }, files, page, vaultFolder)
  // In `![[bay #1.png]]` the "#" belongs to the name.
  return findBy('address') ?? findBy('name') ?? findImageByName(others, address, page?.id)
}

/**
 * The picture that visitors see there when the page is published. One that is named by its whole path was meant, wherever it
 * lies. Otherwise it has to be the page's own: somebody's private picture can have the same name.
 */
export function findPublicPicture<Known extends Picture>(
  address: string,
  pictures: readonly Known[],
  page: Page,
  vaultFolder: string | null | undefined,
  isOwn: (picture: Known) => boolean,
): Known | undefined {
  const meant = findMeantPicture(address, pictures, page, vaultFolder)
  if (meant && (isOwn(meant) || isWholePath(address, meant, page, vaultFolder))) return meant
  const own = pictures.filter(isOwn)
  return findMeantPicture(address, own, page, vaultFolder) ?? findImageByName(own, address, page.id)
}

/** Whether the address leads there from the page, or from the top of the vault, as in `![[img/bay.png]]`. */
function isWholePath(address: string, picture: Picture, page: Page, vaultFolder: string | null | undefined): boolean {
  const addresses = address.includes('/') ? [address, `/${address}`] : [address]
  return addresses.some(target =>
    findNamedFile({ by: 'address', target, isPicture: false }, [picture], page, vaultFolder),
  )
}
