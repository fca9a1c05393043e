import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../tests/ground/backend.ts'
import { introducePage } from './introducePage.ts'

const allDay = [{ start: '00:00', end: '24:00' }]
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

it('announces booking pages and a guest’s own by who meets them', async () => {
  const eve = await backend.user('eve')
  const { client } = eve
  const workspace_id = await backend.workspace(eve)
  await client.from('workspaces').update({ name: 'Halden' }).eq('id', workspace_id).throwOnError()
  const names = { username: 'eve-h', display_name: 'Eve Halden' }
  await client.from('profiles').update(names).eq('user_id', eve.id).throwOnError()
  const p_days = Object.fromEntries([0, 1, 2, 3, 4, 5, 6].map((day) => [day, allDay]))
  await client.rpc('save_booking_hours', { p_days, p_zone: 'UTC' }).throwOnError()
  const type = { workspace_id, title: 'Intro', max_days_ahead: 0 }
  await client.from('meeting_types').insert(type).throwOnError()
  const answer = await backend.app.fetch(
    new Request('http://backend.test/functions/v1/daymark-page', {
      method: 'POST',
      body: JSON.stringify({
        action: 'book',
        name: 'eve-h',
        slug: 'intro',
        requestId: crypto.randomUUID(),
        startsAt: new Date(Math.ceil(Date.now() / 3.6e6) * 3.6e6 + 7 * 8.64e7).toISOString(),
        minutes: 30,
        timezone: 'UTC',
        guestName: 'Gus',
        guestEmail: 'gus@guests.example',
        answers: {},
      }),
    }),
  )
  const { token } = (await answer.json()) as { token: string }
  const wordsOf = async (path: string) => {
    const empty = '<title></title><meta name="description" content="" />'
    const head = await introducePage(empty, path, backend.context.engine)
    return /<title>(.*?)<.*content="(.*?)"/.exec(head)?.slice(1)
  }
  expect(await wordsOf('/book/eve-h')).toEqual(['Eve Halden', 'Halden'])
  expect(await wordsOf('/book/eve-h/intro')).toEqual(['Intro with Eve Halden', 'Halden'])
  expect(await wordsOf(`/booking/${token}`)).toEqual(['Intro', 'Eve Halden'])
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
    `/booking/${wrong}`,
    '/company/none',
    '/form/none',
    `/investor-update/${wrong}`,
    '/page/none/none',
    `/proposals/${wrong}`,
  ]) {
    expect(await titleOf(path)).toBe('Ours')
  }
})
