import { lastSegment, readFileNumber, withoutPageEnding } from '@/shared/vaultFolder'
import { bodyOf, fileNumberOf, pathOf, type Fields } from '../Fields'
import { FROM_CLOUD, type SaveSettings } from '../settings'
import { commitDrafts } from './commitDrafts'
import { sealedTextOf, wholeRecord, type Draft } from './Draft'
import { forgetTexts, recallText, rememberText } from './formerTexts'
import type { WrittenTable } from './WrittenTable'

/** Answers the drafts that were refused. */
export function storeDrafts<Row extends { id: string }>(
  repository: WrittenTable<Row>,
  vaultId: string,
  drafts: Draft<Row>[],
  settings: SaveSettings,
): Promise<Draft<Row>[]> {
  return writeDrafts(repository, vaultId, drafts, settings, {
    seal: () => sealDrafts(repository, vaultId, drafts, settings),
    commit: rows => commitDrafts(repository, vaultId, drafts, rows, settings),
  })
}

interface Steps<Row, Result> {
  /** The drafts in their stored form. */
  seal: () => Promise<Fields<Row>[]>
  /** Stores the rows in one transaction. */
  commit: (rows: Fields<Row>[]) => Promise<Result>
}

/**
 * Names, converts and encrypts drafts, and then commits them. Everything slow comes first: a transaction of the
 * browser's database ends as soon as one waits for anything else.
 */
export async function writeDrafts<Row extends { id: string }, Result>(
  repository: WrittenTable<Row>,
  vaultId: string,
  drafts: Draft<Row>[],
  settings: SaveSettings,
  { seal, commit }: Steps<Row, Result>,
): Promise<Result> {
  const newPaths: string[] = []
  try {
    await nameDrafts(repository, vaultId, drafts, settings, newPaths)
    // From the cloud it comes with the record. Here another record may have that name.
    if (settings.clientId !== FROM_CLOUD)
      await Promise.all(drafts.map(draft => numberDraft(repository, vaultId, draft, settings)))
    repository.indexes.announce(vaultId, drafts)
    await convertDrafts(repository, vaultId, drafts)
    const rows = await repository.sealForDevice(await seal())
    await Promise.all(drafts.map(draft => repository.prepareSave(vaultId, draft.stored, wholeRecord(draft), settings)))
    return await commit(rows)
  } catch (error) {
    for (const path of newPaths) repository.paths(vaultId)?.release(path)
    throw error
  }
}

/**
 * Chooses the paths. Those that were reserved are added to `newPaths`, so that they can be released after a failure.
 */
async function nameDrafts<Row extends { id: string }>(
  repository: WrittenTable<Row>,
  vaultId: string,
  drafts: Draft<Row>[],
  settings: SaveSettings,
  newPaths: string[],
): Promise<void> {
  const vault = repository.vault(vaultId)
  if (!vault?.filepath) return

  await repository.paths(vaultId)?.ready()
  const name = async ({ given, stored, fields, keepsPath }: Draft<Row>) => {
    if (keepsPath) return
    if (!(await repository.shouldCreateFilepath(vaultId, given, stored, settings))) return
    const path = await repository.createFilePath(stored, given, settings, vault)
    if (path && path !== stored?.filepath && path !== given.filepath) newPaths.push(path)
    if (path !== (stored?.filepath ?? null)) fields.filepath = path
  }
  const failure = (await Promise.allSettled(drafts.map(name))).find(result => result.status === 'rejected')
  if (failure) throw failure.reason
}

/**
 * Notes the number of a file that gets a name such as "Trip 1.md", so that it has the same one on other devices. A program
 * that mirrors the folders of two devices would make two files of it.
 */
async function numberDraft<Row extends { id: string }>(
  repository: WrittenTable<Row>,
  vaultId: string,
  { stored, fields }: Draft<Row>,
  { writeToDevice }: SaveSettings,
): Promise<void> {
  const { sep } = repository.context.$config
  const nameOf = (record: Row) => lastSegment(repository.makePathBase(record, null, { vaultPath: '', sep }) ?? '', sep)
  const record = wholeRecord({ stored, fields })
  const [name, path] = [nameOf(record), pathOf(record)]
  const isRenamed = !stored || name !== nameOf(stored)
  // A file that was found elsewhere may have come from another device, which tells its number itself.
  if (!name || (!isRenamed && (!writeToDevice || path === pathOf(stored)))) return
  const number = path
    ? readFileNumber(withoutPageEnding(lastSegment(path, sep)), name)
    : await repository.numberWithoutFile(vaultId, record)
  if (number !== fileNumberOf(record)) fields.fileNumber = number
}

async function convertDrafts<Row extends { id: string }>(
  { shouldStoreLocally, contentKey, parser, entity: type }: WrittenTable<Row>,
  vaultId: string,
  drafts: Draft<Row>[],
): Promise<void> {
  const hasNewBody = ({ given }: Draft<Row>) => Boolean(bodyOf(given, contentKey)) && given.mdContent === undefined
  for (const { id, given } of drafts) if (given.mdContent !== undefined) forgetTexts(id)
  const changed = shouldStoreLocally ? drafts.filter(hasNewBody) : []
  if (changed.length === 0) return

  const inputs = changed.map(draft => {
    const content = bodyOf(draft.given, contentKey)
    const storedContent = draft.stored ? bodyOf(draft.stored, contentKey) : ''
    rememberText(draft.id, storedContent, draft.stored?.mdContent)
    const formerText = draft.spelling ?? recallText(draft.id, content)
    const mdContent = formerText ?? draft.stored?.mdContent
    const contentOfText = formerText ? content : storedContent
    const record = { type, ...wholeRecord(draft), vaultId, content, mdContent, joinedTexts: draft.joinedTexts }
    // A link such as [site][a] refers to a line "[a]: …", which may have changed since the page was read.
    return { ...record, storedContent: mdContent?.includes(']: ') ? contentOfText : undefined }
  })
  const texts = inputs.length === 1 ? [await parser.parse(inputs[0]!)] : await parser.parseBatch(vaultId, inputs)
  changed.forEach(({ fields }, index) => {
    if (texts[index] !== undefined) fields.mdContent = texts[index]
  })
}

/** Encrypts the fields where the vault wants it. An encrypted text in which nothing changes is kept. */
async function sealDrafts<Row extends { id: string }>(
  repository: WrittenTable<Row>,
  vaultId: string,
  drafts: Draft<Row>[],
  settings: SaveSettings,
): Promise<Fields<Row>[]> {
  const { encryption } = repository
  if (!(await encryption.shouldEncrypt(vaultId)) || !settings.encrypt) {
    const isOpened = ({ read }: Draft<Row>) => sealedTextOf(read) && repository.vault(vaultId)
    return drafts.map(draft => (isOpened(draft) ? { ...wholeRecord(draft), encryptedData: null } : draft.fields))
  }
  for (const { fields, stored } of drafts) fields.encryptionKey = stored?.encryptionKey ?? fields.encryptionKey
  const sealing = drafts.filter(
    ({ read, fields }) => !sealedTextOf(read) || encryption.hasEncryptableProperties(fields),
  )
  const [only] = sealing
  const rows: Fields<Row>[] =
    sealing.length === 1 && only
      ? [await encryption.encryptContent<Fields<Row>>(vaultId, only.fields, only.stored)]
      : await encryption.encryptContentBulk(vaultId, sealing.map(wholeRecord))
  const sealed = new Map(rows.map(row => [row.id, row]))
  return drafts.map(({ id, fields }) => sealed.get(id) ?? fields)
}
