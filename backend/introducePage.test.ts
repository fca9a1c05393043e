import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../tests/ground/backend.ts'
import { introducePage } from './introducePage.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('announces a sales page by its own name, as long as its link works', async () => {
  const ann = await backend.user('ann')
  const workspace_id = await backend.workspace(ann)
  const settings = [{ workspace_id, key: 'page.company', value: 'Fish & Sons' }]
  await ann.client.from('offerly_settings').insert(settings).throwOnError()
  const { data: link } = await ann.client
    .from('offerly_shared_links')
    .insert({ workspace_id, target: 'proposal', title: '"Blue" <offer> for $& 1' })
    .select('id, slug')
    .single()
    .throwOnError()
  const page = await readFile(new URL('../index.html', import.meta.url), 'utf8')
  const headOf = async (path: string) => introducePage(page, path, backend.context.engine)
  const head = await headOf(`/offer/${link.slug}`)
  const name = '&quot;Blue&quot; &lt;offer&gt; for $&amp; 1'
  expect(head).toContain(`<title>${name}</title>`)
  expect(head).toContain(`<meta property="og:title" content="${name}" />`)
  expect(head).toContain('<meta property="og:description" content="Fish &amp; Sons" />')

  expect(await headOf('/offer/0123456789abcdef')).toBe(page)
  await ann.client.from('offerly_shared_links').update({ is_active: false }).eq('id', link.id)
  expect(await headOf(`/offer/${link.slug}`)).toBe(page)
})
