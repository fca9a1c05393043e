import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../tests/ground/backend.ts'
import { workTime } from '../../tests/ground/workTime.ts'

let backend: TestBackend
let ann: TestUser
let eve: TestUser
let companyId: string
let common: string
let preferred: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  eve = await backend.user('eve')
  companyId = await backend.company(ann, await backend.workspace(ann))
  const classes = await ann.client
    .from('sharewick_share_classes')
    .insert([
      { company_id: companyId, name: 'Common', class_type: 'common', seniority: 1 },
      {
        company_id: companyId,
        name: 'Series A, "preferred"',
        class_type: 'preferred',
        seniority: 2,
      },
    ])
    .select('id')
    .order('seniority')
  ;[common, preferred] = (classes.data ?? []).map((row) => row.id) as [string, string]
  const { error } = await ann.client.from('sharewick_shareholders').insert([
    {
      company_id: companyId,
      name: 'Ada',
      shares: 600,
      share_class_id: common,
      notes: 'lead (founder)',
    },
    {
      company_id: companyId,
      name: 'Bo',
      shares: 300,
      share_class_id: common,
      vesting_start_date: '2026-01-31',
    },
    { company_id: companyId, name: 'Cy, Ltd.', shares: 100, share_class_id: preferred },
    { company_id: companyId, name: 'Di', shares: 0 },
  ])
  expect(error).toBeNull()
})
afterAll(() => backend.close())

const holders = () => ann.client.from('sharewick_shareholders')
const namesOf = (data: unknown) => (data as { name: string }[] | null)?.map((row) => row.name)

describe('filters', () => {
  it.each([
    ['equal', () => holders().select('name').eq('shares', 300), ['Bo']],
    [
      'in, with a comma in the value',
      () => holders().select('name').in('name', ['Ada', 'Cy, Ltd.']),
      ['Ada', 'Cy, Ltd.'],
    ],
    ['is null', () => holders().select('name').is('share_class_id', null), ['Di']],
    ['not null', () => holders().select('name').not('vesting_start_date', 'is', null), ['Bo']],
    ['ilike', () => holders().select('name').ilike('name', '%LTD%'), ['Cy, Ltd.']],
    [
      'or with brackets in a value',
      () => holders().select('name').or('notes.eq."lead (founder)",shares.lt.50'),
      ['Ada', 'Di'],
    ],
    [
      'nested groups',
      () => holders().select('name').or('and(shares.gte.100,shares.lte.300),name.eq.Di'),
      ['Bo', 'Cy, Ltd.', 'Di'],
    ],
    ['full text', () => holders().select('name').textSearch('notes', 'lead & founder'), ['Ada']],
    ['date', () => holders().select('name').gte('vesting_start_date', '2026-01-31'), ['Bo']],
  ])('%s', async (_, ask, expected) => {
    const { data, error } = await ask().order('name')
    expect(error).toBeNull()
    expect(namesOf(data)).toEqual(expected)
  })
})

describe('embedded records', () => {
  it('follow links to one and to many, with their own filters, order and limits', async () => {
    const one = await holders()
      .select('name, share_class:sharewick_share_classes(name)')
      .eq('name', 'Ada')
      .single()
    expect(one.data).toEqual({ name: 'Ada', share_class: { name: 'Common' } })
    const many = await ann.client
      .from('sharewick_share_classes')
      .select('name, sharewick_shareholders(name, shares)')
      .gt('sharewick_shareholders.shares', 50)
      .order('shares', { referencedTable: 'sharewick_shareholders', ascending: false })
      .limit(1, { referencedTable: 'sharewick_shareholders' })
      .order('seniority')
    expect(many.data?.[0]).toEqual({
      name: 'Common',
      sharewick_shareholders: [{ name: 'Ada', shares: 600 }],
    })
  })

  it('hold up nobody, however deep they are asked for', async () => {
    let select = 'id'
    for (let depth = 0; depth < 18; depth++) {
      select = `${depth % 2 ? 'sharewick_companies' : 'sharewick_share_classes'}!inner(${select})`
    }
    const start = workTime()
    await backend.client().from('sharewick_companies').select(select)
    expect(workTime() - start).toBeLessThan(2000)
  })

  it('never list the same records again for each of them', async () => {
    const holder = 'sharewick_shareholders(name'
    const { error } = await ann.client
      .from('sharewick_companies')
      .select(`name, ${holder}, sharewick_companies(name, ${holder})))`)
    expect(error?.message).toBe('The request asks for too much at once')
    const { data } = await holders()
      .select('name, sharewick_companies(name, sharewick_share_classes(name))')
      .eq('name', 'Ada')
    expect(data).toMatchObject([{ sharewick_companies: { name: 'Northwind' } }])
  })

  it('narrow the list when they are inner, two levels deep', async () => {
    const { data } = await ann.client
      .from('sharewick_companies')
      .select('name, sharewick_share_classes!inner(name, sharewick_shareholders!inner(name))')
      .eq('sharewick_share_classes.sharewick_shareholders.name', 'Cy, Ltd.')
    expect(data).toEqual([
      {
        name: 'Northwind',
        sharewick_share_classes: [
          { name: 'Series A, "preferred"', sharewick_shareholders: [{ name: 'Cy, Ltd.' }] },
        ],
      },
    ])
  })

  it('are counted, chosen by column where two links exist, and refused where the choice is open', async () => {
    const counted = await ann.client
      .from('sharewick_share_classes')
      .select('name, sharewick_shareholders(count)')
      .order('seniority')
    expect(counted.data?.map((row) => row.sharewick_shareholders)).toEqual([
      [{ count: 2 }],
      [{ count: 1 }],
    ])
    const chosen = await ann.client
      .from('sharewick_transactions')
      .select('id, from:sharewick_shareholders!from_shareholder_id(name)')
    expect(chosen.error).toBeNull()
    const open = await ann.client
      .from('sharewick_transactions')
      .select('id, sharewick_shareholders(name)')
    expect(open.error).toMatchObject({ code: 'PGRST201' })
  })
})

describe('lists', () => {
  it('are ordered, cut and counted', async () => {
    const { data, count } = await holders()
      .select('name', { count: 'exact' })
      .order('vesting_start_date', { nullsFirst: false })
      .order('shares', { ascending: false })
      .range(1, 2)
    expect([namesOf(data), count]).toEqual([['Ada', 'Cy, Ltd.'], 4])
    const head = await holders().select('*', { count: 'exact', head: true }).gt('shares', 0)
    expect([head.data, head.count]).toEqual([null, 3])
  })

  it('give one row, none, or say that it is not one', async () => {
    expect((await holders().select().eq('name', 'Nobody').maybeSingle()).data).toBeNull()
    expect((await holders().select().eq('name', 'Nobody').single()).error).toMatchObject({
      code: 'PGRST116',
    })
    expect((await holders().select().single()).error).toMatchObject({ code: 'PGRST116' })
  })

  it('stop at the row limit', async () => {
    const rows = Array.from({ length: 1100 }, (_, i) => ({
      company_id: companyId,
      vest_date: '2027-01-01',
      shares: i,
    }))
    expect((await ann.client.from('sharewick_vesting_events').insert(rows)).error).toBeNull()
    expect((await ann.client.from('sharewick_vesting_events').select('id')).data).toHaveLength(1000)
  })
})

describe('changes', () => {
  it('keep JSON, lists and defaults as sent, also through an upsert', async () => {
    const setting = { key: 'test', value: { nested: [1, 'two', null] } }
    expect(
      (await backend.service.from('app_settings').upsert(setting).select().single()).data?.value,
    ).toEqual(setting.value)
    await backend.service.from('app_settings').upsert({ key: 'test', value: { changed: true } })
    const ignored = await backend.service
      .from('app_settings')
      .upsert(setting, { ignoreDuplicates: true })
      .select()
    expect(ignored.data).toEqual([])
    const stored = await backend.service
      .from('app_settings')
      .select('value->changed, key')
      .eq('value->>changed', 'true')
    expect(stored.data).toEqual([{ changed: true, key: 'test' }])
    const document = await ann.client
      .from('sharewick_documents')
      .insert({ company_id: companyId, title: 'Deed', tags: ['a, b', '"c"', 'board'] })
      .select('tags, status')
      .single()
    expect(document.data).toEqual({ tags: ['a, b', '"c"', 'board'], status: 'draft' })
    expect(
      (await ann.client.from('sharewick_documents').select('title').contains('tags', ['board']))
        .data,
    ).toHaveLength(1)
  })

  it('return what changed, and nothing for rows of others', async () => {
    const mine = await holders().update({ shares: 5 }).eq('name', 'Di').select('name, shares')
    expect(mine.data).toEqual([{ name: 'Di', shares: 5 }])
    const theirs = await eve.client
      .from('sharewick_shareholders')
      .update({ shares: 9 })
      .eq('name', 'Di')
      .select()
    expect([theirs.data, theirs.error]).toEqual([[], null])
    expect(
      (
        await eve.client
          .from('sharewick_shareholders')
          .delete()
          .eq('company_id', companyId)
          .select()
      ).data,
    ).toEqual([])
    expect((await holders().delete().eq('name', 'Di').select('name')).data).toEqual([
      { name: 'Di' },
    ])
  })

  it.each([
    [
      'a stranger',
      () => eve.client.from('sharewick_shareholders').insert({ company_id: companyId, name: 'X' }),
      '42501',
      403,
    ],
    [
      'a rule of the table',
      () => holders().insert({ company_id: companyId, name: ' ' }),
      '23514',
      400,
    ],
    [
      'a link to nowhere',
      () => holders().insert({ company_id: companyId, name: 'X', share_class_id: companyId }),
      '23503',
      409,
    ],
    [
      'an unknown column',
      () => holders().insert({ company_id: companyId, name: 'X', nope: 1 } as never),
      'PGRST204',
      400,
    ],
    ['no filter', () => holders().delete(), '21000', 400],
    [
      'a filter that is no value',
      () =>
        holders()
          .select()
          .eq('shares', 'many' as never),
      '22P02',
      400,
    ],
    ['an unknown table', () => ann.client.from('nope' as 'profiles').select(), 'PGRST205', 404],
    [
      'text that would be SQL',
      () => holders().select('name;drop table profiles' as 'name'),
      'PGRST100',
      400,
    ],
  ])('are refused for %s', async (_, ask, code, status) => {
    const result = await ask()
    expect([result.error?.code, result.status]).toEqual([code, status])
  })
})

describe('functions', () => {
  it('take named arguments and return values, rows or objects', async () => {
    expect((await ann.client.rpc('is_super_admin')).data).toBe(false)
    expect((await ann.client.rpc('my_workspace_invitations')).data).toEqual([])
    const settings = await ann.client.rpc('sharewick_merge_settings', {
      p_company_id: companyId,
      p_patch: { region: 'us' },
    })
    expect(settings.data?.settings).toEqual({ region: 'us' })
  })

  it('refuse strangers and unknown arguments', async () => {
    const refused = await eve.client.rpc('sharewick_merge_settings', {
      p_company_id: companyId,
      p_patch: {},
    })
    expect(refused.error?.code).toBe('42501')
    const unknown = await ann.client.rpc('sharewick_merge_settings', { nope: 1 } as never)
    expect([unknown.error?.code, unknown.status]).toEqual(['PGRST202', 404])
    expect((await backend.client().rpc('is_super_admin')).error?.code).toBe('42501')
  })
})
