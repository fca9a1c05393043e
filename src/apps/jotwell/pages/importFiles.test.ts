// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { importFiles } from './importFiles.ts'

const file = (path: string, text: string | Uint8Array<ArrayBuffer>) =>
  Object.defineProperty(new File([text], path.split('/').at(-1)!), 'webkitRelativePath', {
    value: path,
  })

interface Made {
  id?: string
  title?: string
  parent_id?: string | null
  content_tiptap?: unknown
}

it('leads links between files to their pages, and brings their pictures along', async () => {
  const files = [
    file(
      'wiki/start.md',
      '# Start\n\nSee [Deploy](ops/deploy.md) and [the web](https://example.com).',
    ),
    file(
      'wiki/ops/deploy.md',
      '# Deploy\n\n![Plan](../img/plan%201.png)\n\nBack to [where it begins](../start.md#top), not `[x](../start.md)`.',
    ),
    file('wiki/img/plan 1.png', 'PNG'),
  ]
  const made: Made[] = []
  const { first, failed } = await importFiles(files, {
    tree: { createPages: async (pages) => made.push(...pages) > 0 },
    parentId: null,
    addPicture: async ({ name }) => ({ src: `stored/${name}` }),
    onLinks: async () => {},
    onProgress: () => {},
  })
  const [start, ops, deploy] = made
  expect([first, failed, start!.title, deploy!.title]).toEqual([start!.id, [], 'Start', 'Deploy'])
  expect([ops!.title, ops!.parent_id, deploy!.parent_id]).toEqual(['ops', undefined, ops!.id])
  const [begin, end] = [start!, deploy!].map(({ content_tiptap }) => JSON.stringify(content_tiptap))
  expect(begin).toContain(`See "},{"type":"pageMention","attrs":{"pageId":"${deploy!.id}"}}`)
  expect(begin).toContain('https://example.com')
  expect(end).toContain('stored/plan 1.png')
  expect(end).toContain(
    `where it begins "},{"type":"pageMention","attrs":{"pageId":"${start!.id}"}}`,
  )
  expect(end).toContain('[x](../start.md)')
})

it('loses no name, letter or address of a wiki that was written elsewhere', async () => {
  const made: Made[] = []
  const files = [
    file('vault/old/Page 10.md', ''),
    file('vault/old.md', '# Long ago'),
    file('vault/old/Page 9.md', ''),
    file(
      'vault/Deploy (new).md',
      'See [the list](List.txt), [Plan](plan.md) and [report.pdf](report.pdf).',
    ),
    file(
      'vault/List.txt',
      Uint8Array.from('Straße, [back](Deploy%20(new).md)', (sign) => sign.charCodeAt(0)),
    ),
  ]
  await importFiles(files, {
    tree: { createPages: async (pages) => made.push(...pages) > 0 },
    parentId: null,
    addPicture: async ({ name }) => ({ src: name }),
    onLinks: async () => {},
    onProgress: () => {},
  })
  const titles = ['Deploy (new)', 'List', 'Long ago', 'Page 9', 'Page 10']
  expect(made.map(({ title }) => title)).toEqual(titles)
  // A page that is called like a folder holds what lay in it.
  expect(made.map(({ parent_id }) => made.findIndex(({ id }) => id === parent_id))).toEqual([
    -1, -1, -1, 2, 2,
  ])
  const [deploy, list] = made.map(({ content_tiptap }) => JSON.stringify(content_tiptap))
  expect(deploy).toContain('Plan (plan.md) and report.pdf.')
  expect(list).toMatch(/Straße, .*"back ".*"pageMention"[^.)]*$/)
})
