/*
 * Compares the present shape of stored and sent data with the lines recorded in storedForm.txt.
 * The lines come from the record types as the TypeScript compiler sees them, the elements of the
 * page schema, the sealed fields and hashes of sample pages. The first line holds the number of
 * the form and decides what happens: if it differs, the file is written anew and the test fails
 * once; if it is the same, a line that is gone or new fails the test with the advice.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { compareVersions } from 'compare-versions'
import { difference } from 'lodash-es'
import ts from 'typescript'
import { expect, test } from 'vitest'
import { sealedFieldsOf } from '@/shared/encryption/DatagramType'
import { pageSchema } from '@/shared/pageHtml'
import { pageFixtures } from '@/shared/pageHtml/fixtures'
import { storedForm } from '@/shared/storedForm'
import { stringHash } from '@/shared/stringHash'
import { version } from '../../../package.json'
import { TestWindow } from '../testing/TestWindow'
import { configSyncableServices } from './services/configSyncableServices'
import { isOwnField } from './services/recordFields'
import { vaultSyncableServices } from './services/vaultSyncableServices'

const recorded = fileURLToPath(new URL('storedForm.txt', import.meta.url))
const records = fileURLToPath(new URL('../../../app/shared/records/index.ts', import.meta.url))
/**
 * A new table needs an entry here. One without it, or with a type that the module does not export,
 * adds no lines.
 */
const typeOfTable: Record<string, string> = {
  ...{ projects: 'Folder', documents: 'StoredDocument', tasks: 'StoredTask', events: 'StoredEvent', images: 'Image' },
  ...{ versions: 'Version', views: 'View', integrations: 'Integration', vaults: 'Vault', users: 'User' },
}

const advice =
  'What is stored or sent has changed, and an older version of the application could damage it. Raise `storedForm` in ' +
  'app/shared/storedForm.ts, and the version in package.json and package-lock.json; then run this test again. Only if ' +
  'older versions surely keep and pass on what is new, such as one more optional field, delete storedForm.txt instead.'

test('what is stored and sent changes only together with its number', async () => {
  const present = [
    `form ${storedForm}`,
    ...(await listFields()),
    ...listElements(),
    ...listSealedFields(),
    ...listPages(),
  ]
  // Without a file the list is empty and known[0] undefined, so a first run takes the same way as
  // a raised number: it writes the file and fails.
  const known = existsSync(recorded) ? readFileSync(recorded, 'utf8').trimEnd().split('\n') : []
  if (known[0] !== present[0]) {
    writeFileSync(recorded, `${present.join('\n')}\n`)
    expect.fail(`storedForm.txt did not hold the form ${storedForm}. Now it does: commit it.`)
  }
  // Lines are compared as a whole. A field whose type has changed therefore shows twice, with "- "
  // and the old type and with "+ " and the new one.
  const gone = difference(known, present).map(line => `- ${line}`)
  // More pages may be tried at any time, but those that are known are not written otherwise.
  const added = difference(present, known).flatMap(line => (line.startsWith('page ') ? [] : `+ ${line}`))
  expect([...gone, ...added], advice).toEqual([])
  expect(compareVersions(version, storedForm), 'package.json names a version before this form').toBeGreaterThanOrEqual(
    0,
  )
})

/** The fields of all synced records with their types, as the types of the records say. */
async function listFields(): Promise<string[]> {
  // The services are made from a worker's context, so a window is opened just to learn which
  // fields stay on the device.
  const { context } = (await TestWindow.open()).controller
  // Strict mode keeps null and undefined in the printed types. Without it, a field that may be
  // null would read like one that may not.
  const program = ts.createProgram([records], { strict: true, module: ts.ModuleKind.ESNext, types: [] })
  const checker = program.getTypeChecker()
  const exported = checker.getExportsOfModule(checker.getSymbolAtLocation(program.getSourceFile(records)!)!)

  // Writes a type out down to its fields, so that a change deep inside shows even if the type's
  // name stays. Parts are sorted, since their order in the source changes nothing that is stored.
  // The types on the way down are passed along, and one that contains itself is printed by name
  // there, which ends the recursion.
  function print(type: ts.Type, within: ts.Type[] = []): string {
    if (type.isUnion()) return [...new Set(type.types.map(part => print(part, within)))].sort().join(' | ')
    if (checker.isArrayType(type)) return `(${print(checker.getTypeArguments(type as ts.TypeReference)[0]!, within)})[]`
    // Primitive types have no symbol, and types such as Date are declared in the default library.
    // Both are printed by name.
    const isOurs = type.symbol?.declarations?.some(node => !program.isSourceFileDefaultLibrary(node.getSourceFile()))
    if (!isOurs || within.includes(type) || type.getProperties().length === 0) return checker.typeToString(type)
    const fields = type.getProperties().map(field => {
      return `${field.name}: ${print(checker.getTypeOfSymbol(field), [...within, type])}`
    })
    return `{ ${fields.sort().join(', ')} }`
  }

  return [...vaultSyncableServices(context, 'vault'), ...configSyncableServices(context)].flatMap(service => {
    const symbol = exported.find(({ name }) => name === typeOfTable[service.tableName])
    const fields = symbol ? checker.getDeclaredTypeOfSymbol(symbol).getProperties() : []
    // Quiet fields are listed too: they cause no sending, but filterOutProperties lets them travel
    // with the record.
    return fields
      .filter(({ name }) => !isOwnField(service, name))
      .map(field => `${service.tableName}.${field.name}: ${print(checker.getTypeOfSymbol(field))}`)
      .sort()
  })
}

/**
 * Covers names only. Another default value of an attribute leaves the line as it was.
 */
function listElements(): string[] {
  const { nodes, marks } = pageSchema()
  return Object.values({ ...nodes, ...marks }).map(
    ({ name, spec }) =>
      `element ${name}: ${Object.keys(spec.attrs ?? {})
        .sort()
        .join(' ')}`,
  )
}

function listSealedFields(): string[] {
  return Object.entries(sealedFieldsOf).map(([type, fields]) => `sealed ${type}: ${[...fields].sort().join(' ')}`)
}

/**
 * With only a hash recorded, a failure names the page but does not show what differs in it.
 */
function listPages(): string[] {
  return pageFixtures.map(({ name, html }) => `page "${name}": ${stringHash(html)}`)
}
