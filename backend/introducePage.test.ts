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

it('announces what is open to everybody with its link, and nothing that asks who they are', async () => {
  const ben = await backend.user('ben')
  const workspace_id = await backend.workspace(ben)
  const { client } = ben
  const board = { workspace_id, title: 'Ideas for May', is_public: true }
  const { data: shown } = await client.from('slatewell_boards').insert(board).select().single()
  const { data: deck } = await client
    .from('deckora_presentations')
    .insert({ workspace_id, title: 'The quarter' })
    .select('id')
    .single()
  const tokens: string[] = []
  for (const email of [null, 'eve@example.com']) {
    const share = { presentation_id: deck!.id, email }
    const { data } = await client.from('deckora_shares').insert(share).select('token').single()
    tokens.push(data!.token)
  }
  const titleOf = async (path: string) =>
    /<title>(.*?)</.exec(
      await introducePage('<title>Ours</title>', path, backend.context.engine),
    )![1]
  expect(await titleOf(`/board/${shown!.public_slug}`)).toBe('Ideas for May')
  expect(await titleOf(`/deck/${tokens[0]}`)).toBe('The quarter')
  expect(await titleOf(`/deck/${tokens[1]}`)).toBe('Ours')
  // Each of the others can be asked, too.
  const wrong = '0'.repeat(64)
  for (const path of [
    '/book/nobody',
    '/company/none',
    '/form/none',
    `/investor-update/${wrong}`,
    '/page/none/none',
    `/proposals/${wrong}`,
  ]) {
    expect(await titleOf(path)).toBe('Ours')
  }
})
