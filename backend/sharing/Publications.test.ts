import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { expect, onTestFinished, test } from 'vitest'
import { Records } from '../records/Records'
import { schemaSteps } from '../storage/schema'
import { SecretBox } from '../storage/SecretBox'
import { Storage } from '../storage/Storage'
import { Publications } from './Publications'

test('what an earlier version has published stays so, and what it has withdrawn too', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velnor-publications-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  new Database(join(folder, 'velnor.sqlite')).exec(`
    ${schemaSteps.slice(0, 4).join(';')};
    INSERT INTO accounts VALUES ('u', 'a@example.org', NULL, NULL, 1);
    INSERT INTO records VALUES
      (1, 'u', 'v', 'documents', 'a', 1, 0, '{"id":"a","title":"A","sharingUuid":"sa","content":"<p>a</p>"}'),
      (2, 'u', 'v', 'documents', 'b', 1, 0, '{"id":"b","title":"B","sharingUuid":null}');
    INSERT INTO shares VALUES ('sa', 'u', 'v', 'documents', 'a'), ('sb', 'u', 'v', 'documents', 'b');
    PRAGMA user_version = 4`)

  const storage = new Storage(folder)
  const publications = new Publications(storage)
  publications.catchUp(new Records(storage, new SecretBox('secret', 'test'), publications))
  expect(publications.find('documents', 'sa')?.link).toEqual({ id: 'a', title: 'A', sharingUuid: 'sa' })
  expect(publications.contentOf('sa').parts).toEqual(['<p>a</p>'])
  expect(publications.find('documents', 'sb')).toBeUndefined()
})
