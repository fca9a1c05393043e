import { afterAll, beforeAll, expect, it } from 'vitest'
import { localeOfCountry } from '#lib/ledger/localeSettings.ts'
import { notationOf } from '#lib/notation.ts'
import { openTestBackend, type TestBackend } from '../../../tests/ground/backend.ts'
import { browserNotation, writersOf } from '../ui/notation.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('begins like the founder’s browser, then like the first company, and changes for all of them', async () => {
  const founder = await backend.user('founder')
  const editor = await backend.user('editor')
  const id = await backend.workspace(founder, [[editor, 'editor']])
  const { client: db } = founder
  const guess = () =>
    db.rpc('guess_notation', { p_workspace_id: id, p_notation: browserNotation('en-US') })
  const said = async () => {
    const { data } = await db.from('workspaces').select('notation').eq('id', id).single()
    return data?.notation
  }
  const found = async (name: string, country: string) => {
    const p_company = { workspace_id: id, name, settings: { locale: localeOfCountry(country) } }
    const { data, error } = await db.rpc('ledgra_set_up_company', { p_company })
    expect(error).toBeNull()
    return data!.id
  }

  await guess()
  expect(await said()).toMatchObject({ date_format: 'MMM d, yyyy', guessed: true })

  const german = await found('Nordwind', 'DE')
  await guess()
  const nordic = { number_format: '1.234,56', date_format: 'dd.MM.yyyy' }
  expect(await said()).toMatchObject(nordic)
  expect(await said()).not.toHaveProperty('guessed')
  const american = await found('Northwind', 'US')
  expect(await said()).toMatchObject(nordic)

  const changes = { date_format: 'yyyy-MM-dd', timezone: 'Asia/Tokyo' }
  const change = (by = founder) =>
    by.client.rpc('change_notation', { p_workspace_id: id, p_changes: changes })
  expect((await change(editor)).error?.code).toBe('42501')
  expect((await change()).error).toBeNull()
  const { data: companies } = await db
    .from('ledgra_companies')
    .select('settings')
    .in('id', [german, american])
  expect(companies).toHaveLength(2)
  for (const { settings } of companies ?? []) {
    expect(settings).toMatchObject({ locale: { ...changes, number_format: '1.234,56' } })
  }
})

it.each([
  ['en-US', '$1,234.50', '-1,234.5', '05/04/2027', '2:05 PM'],
  ['en-GB', '$1,234.50', '-1,234.5', '04/05/2027', '14:05'],
  ['de-DE', '1.234,50 $', '-1.234,5', '04.05.2027', '14:05'],
  ['de-CH', "$ 1'234.50", "-1'234.5", '04.05.2027', '14:05'],
  ['fr-FR', '1 234,50 $', '-1 234,5', '04/05/2027', '14:05'],
  ['en-IN', '$1,234.50', '-1,234.5', '04/05/2027', '2:05 PM'],
  ['sv-SE', '1 234,50 $', '-1 234,5', '2027-05-04', '14:05'],
])('writes as people do in %s', (tag, money, figure, day, time) => {
  const write = writersOf(notationOf(tag))
  const at = new Date(2027, 4, 4, 14, 5)
  const texts = [write.money(1234.5, 'USD'), write.figure(-1234.5), write.date(at), write.time(at)]
  expect(texts.map((text) => text.replace(/\s/g, ' '))).toEqual([money, figure, day, time])
})
