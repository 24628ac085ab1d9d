import { closeSync, cpSync, openSync, renameSync, rmSync, statSync, unlinkSync, utimesSync, writeSync } from 'node:fs'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { StoredDocument, Version } from '@/shared/records'
import {
  application,
  byTitle,
  disk,
  load,
  openFolder,
  openTwoPages,
  untilTold,
} from '../../../tests/harness/openFolder'

describe('what others write while the vault is open', () => {
  beforeEach(openTwoPages)

  test('a page that is given up for its file comes again from it', async () => {
    const { id = '' } = (await byTitle('a')) ?? {}
    const changes = [{ id, kind: 'document', vaultId: disk.id }]
    await application.window.ask('database accept local changes', { payload: { vaultId: disk.id, changes } })
    expect((await byTitle('a'))?.content).toContain('Text of a')
  })

  test.each(['Walked', 'Walked far'])('an archived day stays archived when its file says "%s" anew', async text => {
    disk.put('My Day/2024-03-05.md', 'Walked')
    await untilTold(async () => expect(await byTitle('2024-03-05')).toBeDefined())
    const { id } = (await byTitle('2024-03-05'))!
    await application.window.save(disk.id, 'documents', { id, archived: true })
    disk.put('My Day/2024-03-05.md', text)
    const updatedAt = '2024-03-06T08:00:00.000Z'
    utimesSync(disk.in('My Day/2024-03-05.md'), new Date(), new Date(updatedAt))
    await untilTold(async () => expect(await byTitle('2024-03-05')).toMatchObject({ updatedAt }))
    expect(await byTitle('2024-03-05')).toMatchObject({ archived: true, content: `<p>${text}</p>` })
  })

  test('edits, new files and deletions arrive, and nothing is written back', async () => {
    const before = await byTitle('a')
    disk.put('b.md', 'Changed')
    disk.put('New/n.md', 'New')
    unlinkSync(disk.in('F/a.md'))
    await untilTold(async () => {
      const pages = await application.pages()
      expect(pages.map(({ title, content }) => [title, /Changed|New/.exec(content)?.[0]]).sort()).toEqual([
        ['b', 'Changed'],
        ['n', 'New'],
      ])
    })
    expect(disk.files()).toEqual(['F', 'New', 'New/n.md', 'b.md'])
    expect(disk.read('b.md')).toBe('Changed')

    disk.put('F/a.md', 'Back again')
    await untilTold(async () => expect(await byTitle('a')).toMatchObject({ id: before?.id }))
  })

  test('what is written in a folder that cannot be renamed yet is read when it is', async () => {
    const failure = { code: 'no access', message: 'EBUSY' } as const
    const refusal = vi.spyOn(disk.ask, 'project:update').mockResolvedValue({ filepath: '', failure })
    const [folder] = await application.folders()
    await application.window.save(disk.id, 'projects', { id: folder!.id, ...{ name: 'G' } })
    disk.put('F/a.md', 'Theirs')
    await vi.waitFor(() => expect(disk.told()).toContain('change document F/a.md'), { timeout: 10_000 })
    await application.follow()
    expect(await byTitle('a')).toMatchObject({ filepath: disk.in('G/a.md'), content: '<p>Text of a</p>' })
    refusal.mockRestore()
    await application.window.controller.folders.settleOwedWrites(disk.id)
    await untilTold(async () => expect(await byTitle('a')).toMatchObject({ content: '<p>Theirs</p>' }))
  })

  test.each([
    { name: 'changed a picture', takeAway: () => Promise.resolve() },
    {
      name: 'taken a picture away and brought back another one under its name',
      takeAway: async () => {
        unlinkSync(disk.in('plot.png'))
        await vi.waitFor(() => expect(disk.told()).toContain('delete attachment plot.png'), { timeout: 10_000 })
        await application.follow()
      },
    },
  ])('the window learns that others have $name', async ({ takeAway }) => {
    disk.put('plot.png', 'old')
    disk.put('b.md', '![](plot.png)')
    const times = () =>
      (application.window.sentTo('store dispatch:image/indexedDBUpdate') as { updatedAt: string }[][])
        .flat()
        .map(({ updatedAt }) => updatedAt)
    await untilTold(() => Promise.resolve(expect(times()).not.toEqual([])))
    await takeAway()
    const before = new Set(times())
    disk.put('plot.png', 'new bytes')
    await untilTold(() => Promise.resolve(expect(times().some(time => !before.has(time))).toBe(true)))
    // By this time its file is known again after it was renamed unseen.
    const [image] = await application.window.list(disk.id, 'images')
    expect(image).toMatchObject({ createdAt: statSync(disk.in('plot.png')).mtime.toISOString() })
  })

  test('a picture that others write anew under another name stays the same', async () => {
    const listImages = () => application.window.list(disk.id, 'images')
    disk.put('plot.png', 'bytes')
    disk.put('b.md', '![](plot.png)')
    await untilTold(async () => expect(await listImages()).toHaveLength(1))
    const [before] = await listImages()
    cpSync(disk.in('plot.png'), disk.in('result.png'), { preserveTimestamps: true })
    unlinkSync(disk.in('plot.png'))
    disk.put('b.md', '![](result.png)')
    await untilTold(async () =>
      expect(await listImages()).toMatchObject([{ id: before!.id, filepath: disk.in('result.png') }]),
    )
  })

  test('a repeating task is another one in the copy of its file, and the same where it was moved to', async () => {
    const text = '- [ ] water  start:date:0 rrule:water:RRULE:FREQ=DAILY'
    const idOn = async (title: string) => /id="([^"]*)" completed/.exec((await byTitle(title))?.content ?? '')?.[1]
    disk.put('Home.md', text)
    await untilTold(async () => expect(await idOn('Home')).toBe('water'))

    disk.put('Copy.md', text)
    await untilTold(async () => expect(await idOn('Copy')).toMatch(/^[\da-f-]{36}$/))
    const copied = await idOn('Copy')
    disk.put('Copy.md', `Changed\n\n${text}`)
    await untilTold(async () => expect((await byTitle('Copy'))?.content).toContain('Changed'))
    expect(await idOn('Copy')).toBe(copied)

    disk.put('Home.md', 'Nothing')
    disk.put('Garden.md', text)
    await untilTold(async () => expect(await idOn('Garden')).toBe('water'))
  })

  test('what others replace in a file right after it was written here is among the versions of the page', async () => {
    const { id = '' } = (await byTitle('b')) ?? {}
    for (const text of ['Ours', 'Ours, longer']) {
      await application.window.save(disk.id, 'documents', { id, ...{ content: `<p>${text}</p>` } })
    }
    await vi.waitFor(() => expect(disk.read('b.md')).toBe('Ours, longer\n'))
    for (const text of ['Ours, longer\nand more', 'Theirs', 'Theirs, too']) {
      disk.put('b.md', text)
      const content = `<p>${text.replace('\n', '</p><p>')}</p>`
      await untilTold(async () => expect((await byTitle('b'))?.content).toBe(content))
    }
    const versions = (await application.window.list(disk.id, 'versions')) as unknown as Version[]
    const texts = versions.map(({ content }) => content.content.replace(/<.*?>/g, ''))
    expect(texts.sort()).toEqual(['Ours, longerand more', 'See '])
  })

  const textsOfVersions = async () => {
    const versions = (await application.window.list(disk.id, 'versions')) as unknown as Version[]
    return versions.map(({ content }) => content.content)
  }

  /** As an editor does it, letter by letter. */
  const type = async (id: string, ...texts: string[]) => {
    for (const text of texts) {
      const content = text.replace(/.+/g, '<p>$&</p>').replaceAll('\n', '')
      await application.window.save(disk.id, 'documents', { id, ...{ content } })
      await vi.waitFor(() => expect(disk.read('b.md').trimEnd()).toBe(text))
    }
  }

  test('what another program puts into a file right after somebody wrote in the page is all that both say', async () => {
    const { id = '' } = (await byTitle('b')) ?? {}
    await type(id, 'One\nTwo', 'One\nTwo\nA sentence')
    disk.put('b.md', 'One\nTwo of main\n')
    await untilTold(async () => expect((await byTitle('b'))?.content).toBe('<p>One</p><p>Two of main</p>'))
    await application.window.controller.folders.settleOwedWrites(disk.id)
    expect(disk.read('b.md')).toBe('One\nTwo of main\n')
    await vi.waitFor(async () => expect(await textsOfVersions()).toContain('<p>One</p><p>Two</p><p>A sentence</p>'))
  })

  test.each([
    { name: 'and more is typed', later: ['One\nTwo and three, four'], kept: 'one\nTwo and three, four' },
    {
      name: 'letter by letter',
      later: [' f', ' fo', ' fou', ' four'].map(typed => `One\nTwo and three${typed}`),
      kept: 'one\nTwo and three four',
    },
  ])(
    'what others change in the file of a page in which somebody writes comes into it, $name',
    async ({ later, kept }) => {
      const { id = '' } = (await byTitle('b')) ?? {}
      await type(id, 'One\nTwo', 'One\nTwo and', 'One\nTwo and three')
      disk.put('b.md', 'one\nTwo and three\n')
      let basedOn = '<p>One</p><p>Two and three</p>'
      for (const text of later) {
        const content = text.replace(/.+/g, '<p>$&</p>').replaceAll('\n', '')
        await application.window.save(disk.id, 'documents', { id, ...{ content, basedOn } })
        basedOn = content
      }
      await untilTold(async () => {
        expect((await byTitle('b'))?.content).toBe(kept.replace(/.+/g, '<p>$&</p>').replaceAll('\n', ''))
        expect(disk.read('b.md')).toBe(`${kept}\n`)
      })
      expect(disk.files()).toEqual(['F', 'F/a.md', 'b.md'])
    },
  )

  test('so does what they write into the file that was replaced meanwhile', async () => {
    const { id = '' } = (await byTitle('b')) ?? {}
    await type(id, 'One\nTwo')
    const file = openSync(disk.in('b.md'), 'r+')
    await type(id, 'One\nTwo and three')
    writeSync(file, 'one\nTwo\n', 0)
    closeSync(file)
    await untilTold(async () => {
      expect((await byTitle('b'))?.content).toBe('<p>one</p><p>Two and three</p>')
      expect(disk.read('b.md')).toBe('one\nTwo and three\n')
    })
    expect(disk.files()).toEqual(['F', 'F/a.md', 'b.md'])
  })

  test('what was written last is a version when others put an old text back while somebody writes on', async () => {
    const { id = '' } = (await byTitle('b')) ?? {}
    await type(id, 'One', 'One\nTwo')
    disk.put('b.md', 'One\n')
    const content = '<p>One</p><p>Two</p><p>Three</p>'
    await application.window.save(disk.id, 'documents', { id, ...{ content } })
    await untilTold(async () => expect((await byTitle('b'))?.content).toBe('<p>One</p><p>Three</p>'))
    await vi.waitFor(async () => expect(await textsOfVersions()).toContain(content))
  })

  test.each([
    { name: 'for a while', isMadeAnew: false },
    { name: 'while an editor still shows the page', isMadeAnew: true },
  ])(
    'what was written last is a version when others remove the file $name and bring an old one back',
    async ({ isMadeAnew }) => {
      const { id = '' } = (await byTitle('b')) ?? {}
      await type(id, 'One', 'One\nTwo')
      rmSync(disk.in('b.md'))
      await untilTold(async () => expect(await byTitle('b')).toBeUndefined())
      // The editor still shows the page, and saves it as a whole.
      const page = {
        id,
        title: 'b',
        projectId: null,
        content: `<p>One</p><p>Two</p>${isMadeAnew ? '<p>Three</p>' : ''}`,
      }
      if (isMadeAnew) {
        await application.window.save(disk.id, 'documents', page)
        await vi.waitFor(() => expect(disk.read('b.md')).toBe('One\nTwo\nThree\n'), { timeout: 10_000 })
      }
      disk.put('b.md', 'One\n')
      await untilTold(async () => expect((await byTitle('b'))?.content).toBe('<p>One</p>'))
      await vi.waitFor(async () => expect(await textsOfVersions()).toContain(page.content))
    },
  )

  test('a folder follows its settings file, a move and a new save at once lose nothing', async () => {
    disk.put('F/.velnor.yaml', '---\ntype: project\n---')
    await untilTold(async () => expect(await application.folders()).toMatchObject([{ type: 'project' }]))
    disk.put('F/.velnor.yaml', '---\ntype: folder\n---')
    await untilTold(async () => expect(await application.folders()).toMatchObject([{ type: 'folder' }]))
    disk.put('F/.velnor.yaml', '---\ntype: project\nicon: x\n---')
    disk.put('F/data.json', '{}')
    await untilTold(async () => {
      expect(await application.folders()).toMatchObject([{ type: 'project', icon: 'x', properties: { icon: 'x' } }])
    })
    const page = await byTitle('b')
    renameSync(disk.in('b.md'), disk.in('F/b.md'))
    await application.window.save(disk.id, 'documents', { id: page!.id, ...{ content: '<p>Newer</p>' } })
    unlinkSync(disk.in('F/.velnor.yaml'))
    unlinkSync(disk.in('F/data.json'))
    await untilTold(async () => {
      expect(await application.folders()).toMatchObject([{ type: 'folder', icon: 'x' }])
      const texts = (await application.pages()).map(({ title, content }) => [
        title,
        /Text|Newer|See/.exec(content)?.[0],
      ])
      expect(texts.sort()).toEqual([
        ['a', 'Text'],
        ['b', 'Newer'],
      ])
      expect(disk.files()).toEqual(['F', 'F/a.md', 'F/b.md'])
    })
    expect(disk.read('F/b.md')).toBe('Newer\n')
  })

  test('a text that cannot be written stays, and so does what others write in its place', async () => {
    const locked = { filepath: disk.in('b.md'), failure: { code: 'no access' as const, message: 'locked' } }
    const update = vi.spyOn(disk.ask, 'entity:update').mockReturnValue(Promise.resolve(locked))
    const page = await byTitle('b')
    await application.window.save(disk.id, 'documents', { id: page!.id, ...{ content: '<p>Ours</p>' } })
    disk.put('b.md', 'Theirs')
    await vi.waitFor(() => expect(disk.told()).toContain('change document b.md'), { timeout: 10_000 })
    await application.follow()
    expect((await byTitle('b'))?.content).toContain('Ours')

    update.mockRestore()
    await application.window.controller.Documents.files.settleAll(disk.id)
    await vi.waitFor(() => expect(disk.read('b.md')).toMatch(/^Ours\sTheirs\n$/))
  })

  test('a page that is edited while a change of its file comes in has both', async () => {
    const { window } = application
    const { id = '' } = (await byTitle('b')) ?? {}
    const convert = window.answers['utils utils import md']!
    window.answers['utils utils import md'] = async payload => {
      window.answers['utils utils import md'] = convert
      await window.save(disk.id, 'documents', { id, ...{ content: '<p>Ours</p>' } })
      return convert(payload)
    }
    disk.put('b.md', 'Theirs')
    await untilTold(async () => expect((await byTitle('b'))?.content).toMatch(/Ours.*Theirs/))
    await vi.waitFor(() => expect(disk.read('b.md')).toMatch(/^Ours\sTheirs\n$/))
  })
})

test('a page that is emptied and brought back has the file that it had', async () => {
  const text = '* by _hand_,\n  on two lines\n\n[a]\n\n[a]: https://b.c\n'
  disk.put('a.md', text)
  await openFolder()
  await load()
  const [{ id, content }] = (await application.pages()) as [StoredDocument]
  for (const [body, written] of [
    ['<p>x</p>', 'x\n'],
    [content, text],
  ]) {
    await application.window.save(disk.id, 'documents', { id, ...{ content: body } })
    await vi.waitFor(() => expect(disk.read('a.md')).toBe(written), { timeout: 5000 })
  }
})

test('a letter that is taken back does not bring back signs that others have replaced meanwhile', async () => {
  disk.put('a.md', '* by hand\n')
  await openFolder()
  await disk.ask['project:listRecursive']({ id: null, filepath: disk.path })
  await load()
  const [{ id, content }] = (await application.pages()) as [StoredDocument]
  await application.window.save(disk.id, 'documents', { id, ...{ content: content.replace('hand', 'hands') } })
  await vi.waitFor(() => expect(disk.read('a.md')).toBe('* by hands\n'))
  disk.put('a.md', '- by hands\n')
  await vi.waitFor(() => expect(disk.told()).toContain('change document a.md'), { timeout: 10_000 })
  await application.follow()
  await application.window.save(disk.id, 'documents', { id, ...{ content } })
  await vi.waitFor(() => expect(disk.read('a.md')).toBe('- by hand\n'))
})
