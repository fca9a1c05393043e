/*
 * Checks the rules that the database and the functions of the CRM keep by themselves, by talking
 * to a test backend as different people. Ann owns a workspace in which Ben is an editor, while Eve
 * has one of her own and serves as the stranger. All tests share these two workspaces and what
 * earlier ones left in them, so their order matters: the key `dwt_form`, for one, is made in one
 * test and used again in the next.
 */
import { createHash } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let eve: TestUser
let workspaceId: string
let foreignWorkspaceId: string

/**
 * Creates a workspace and sets up the CRM in it. The tests rely on the stages that are there
 * afterwards.
 */
const begin = async (owner: TestUser, members: [TestUser, 'editor'][] = []) => {
  const id = await backend.workspace(owner, members)
  expect((await owner.client.rpc('dealwright_begin', { p_workspace_id: id })).error).toBeNull()
  return id
}
beforeAll(async () => {
  // With the proxy trusted, the forwarded address counts as the sender's, which the limit on forms
  // further down depends on.
  backend = await openTestBackend({ TRUST_PROXY: 'true' })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  eve = await backend.user('eve')
  workspaceId = await begin(ann, [[ben, 'editor']])
  foreignWorkspaceId = await begin(eve)
})
afterAll(() => backend.close())

/**
 * In the order of the board. The tests take the first, second or third by position and don't rely
 * on their names.
 */
const stagesOf = async (person: TestUser) =>
  (await person.client.from('dealwright_stages').select().order('position')).data!
/**
 * Puts the deal into the person's first stage unless `more` says otherwise, as it is spread last.
 * An error is thrown, not returned, so a test can expect the call to reject.
 */
async function addDeal(person: TestUser, title: string, more: object = {}) {
  const [stage] = await stagesOf(person)
  const row = {
    workspace_id: stage!.workspace_id,
    pipeline_id: stage!.pipeline_id,
    stage_id: stage!.id,
    title,
    ...more,
  }
  const { data, error } = await person.client.from('dealwright_deals').insert(row).select().single()
  if (error) throw error
  return data
}
/**
 * Returns the row as it is after the update, including what the database itself has changed or
 * refused to change.
 */
const change = async (person: TestUser, id: string, values: object) =>
  (await person.client.from('dealwright_deals').update(values).eq('id', id).select().single()).data!

it('keeps the stage in which a deal was decided, and returns there when it is reopened', async () => {
  const [, second] = await stagesOf(ann)
  const deal = await addDeal(ann, 'Roof', { stage_id: second!.id })
  const won = await change(ann, deal.id, { outcome: 'won' })
  expect(won.closed_stage_id).toBe(second!.id)
  // Winning moves the deal out of its stage, so the former one has to be remembered separately.
  expect(won.stage_id).not.toBe(second!.id)
  const open = await change(ann, deal.id, { outcome: 'open' })
  expect([open.stage_id, open.closed_stage_id, open.closed_at]).toEqual([second!.id, null, null])
})

it('changes a list entry by entry, and nobody’s on the way', async () => {
  // `former` null adds an entry, `entry` null removes one, and both together replace one. The
  // casts are there because the types don't allow null.
  const save = (person: TestUser, former: string | null, entry: string | null) =>
    person.client.rpc('dealwright_change_entry', {
      p_workspace_id: workspaceId,
      p_key: 'lossReasons',
      p_former: former as string,
      p_entry: entry as string,
    })
  await save(ann, null, 'Too dear')
  const { data: both } = await save(ben, null, 'Too late')
  // Ben's call didn't know of Ann's entry, and still both are kept. Only the end is compared,
  // since the list may begin with other entries.
  expect((both as string[]).slice(-2)).toEqual(['Too dear', 'Too late'])
  expect((await save(ann, 'Too dear', 'Price')).error).toBeNull()
  // Ann has just turned this entry into 'Price', so Ben's removal refers to something that is
  // gone. It is answered as a conflict and not passed over.
  expect((await save(ben, 'Too dear', null)).error?.code).toBe('PT409')
  const { data: last } = await save(ben, 'Too late', null)
  expect((last as string[]).at(-1)).toBe('Price')
  // 42501 is the Postgres code for missing privileges. Eve isn't a member of this workspace.
  expect((await save(eve, 'Price', null)).error?.code).toBe('42501')
})

it('lets admins alone make keys, which reach only their own workspace', async () => {
  // Only the hash and the first ten characters are stored. The key itself is known to nobody but
  // its holder.
  const add = (person: TestUser, key: string, workspace_id = workspaceId) =>
    person.client.from('dealwright_api_keys').insert({
      workspace_id,
      name: 'Shop',
      key_hash: createHash('sha256').update(key).digest('hex'),
      key_prefix: key.slice(0, 10),
      permissions: ['move_deal_stage', 'update_deal'],
      created_by: person.id,
    })
  // Ben is a mere editor, and Ann has no say in Eve's workspace. Each of them fails for a
  // different reason.
  expect((await add(ben, 'dwt_bens')).error?.code).toBe('42501')
  expect((await add(ann, 'dwt_foreign', foreignWorkspaceId)).error?.code).toBe('42501')
  expect((await add(ann, 'dwt_anns')).error).toBeNull()
  // Not even the owner can read the hash back.
  const hash = await ann.client.from('dealwright_api_keys').select('key_hash')
  expect(hash.error?.code).toBe('42501')

  // Gives the status if the call fails and the inner data if it succeeds, so one helper serves
  // both kinds of expectation.
  const ask = async (body: object, key = 'dwt_anns') => {
    const { data, error } = await backend
      .client()
      .functions.invoke('dealwright-api', { body, headers: { authorization: `Bearer ${key}` } })
    return error ? error.context.status : data.data
  }
  const [own, foreign] = [await addDeal(ann, 'Own'), await addDeal(eve, 'Foreign')]
  const [, stage] = await stagesOf(ann)
  const [, theirs] = await stagesOf(eve)
  const move = (deal_id: string, stage_id: string) =>
    ask({ action: 'move_deal_stage', deal_id, stage_id })
  expect(await move(own.id, stage!.id)).toMatchObject({ stage_id: stage!.id })
  // A deal of another workspace is answered as if it didn't exist.
  expect(await move(foreign.id, theirs!.id)).toBe(404)
  // The deal is the key's own here, but the stage isn't. Both ids have to belong to the workspace.
  expect(await move(own.id, theirs!.id)).toBeGreaterThanOrEqual(400)
  // A program's pounds don't become the workspace's dollars, and what nobody reads is named.
  const priced = { action: 'update_deal', deal_id: own.id, value: 500 }
  expect(await ask({ ...priced, currency: 'gbp' })).toBe(422)
  // Called directly, since `ask` passes on only the inner data and `ignored` stands beside it.
  const { data: told } = await backend.client().functions.invoke('dealwright-api', {
    body: { ...priced, currency: 'usd', colour: 'red' },
    headers: { authorization: 'Bearer dwt_anns' },
  })
  expect(told).toMatchObject({ success: true, ignored: ['colour'] })
  // Reopened, a won deal is no longer certain.
  await ask({ action: 'update_deal', deal_id: own.id, outcome: 'won' })
  await ask({ action: 'update_deal', deal_id: own.id, outcome: 'open' })
  // The notes are changed merely to read the row back. The probability is 50 again, after the deal
  // had been won and reopened.
  expect(await change(ann, own.id, { notes: 'Again' })).toMatchObject({ probability: 50 })
  // The key was given two permissions, and making contacts isn't among them. A key that doesn't
  // exist gets 401 instead.
  expect(await ask({ action: 'create_contact', name: 'X' })).toBe(403)
  expect(await ask({ action: 'update_deal', deal_id: own.id }, 'dwt_guess')).toBe(401)
})

it('takes what a form sends as people write it, also once its pipeline went into another', async () => {
  const [lead] = await stagesOf(ann)
  const { data: fair } = await ann.client.rpc('dealwright_create_pipeline', {
    p_workspace_id: workspaceId,
    p_name: 'Fair',
  })
  await ann.client.from('dealwright_api_keys').insert({
    workspace_id: workspaceId,
    name: 'Contact page',
    key_hash: createHash('sha256').update('dwt_form').digest('hex'),
    key_prefix: 'dwt_form',
    permissions: ['form'],
    scopes: [fair!],
    created_by: ann.id,
  })
  // The key is limited to the pipeline 'Fair', which now goes into the first one. A form that is
  // already on some website must go on working, so its requests have to follow the merge.
  const merged = await ann.client.rpc('dealwright_merge_pipelines', {
    p_target_id: lead!.pipeline_id,
    p_source_id: fair!,
    p_stages: {},
  })
  expect(merged.error).toBeNull()
  const { data: source } = await ann.client
    .from('dealwright_sources')
    .insert({ workspace_id: workspaceId, name: 'Website' })
    .select('id')
    .single()
  // Sent one after another, so that the order by creation below matches this list.
  for (const value of ['1.250,50 €', 'about 5k', 700, '£500', '500 kr']) {
    const { error } = await backend
      .client()
      .functions.invoke(`dealwright-webhook-inbound?key=dwt_form&source=${source!.id}`, {
        body: { email: 'lea@example.com', title: 'Lead', message: 'Call me', value },
      })
    expect(error).toBeNull()
  }
  const { data } = await ann.client
    .from('dealwright_deals')
    .select('value, currency, notes, source_id')
    .eq('title', 'Lead')
    .order('created_at')
  // '1.250,50 €' is read with a point for thousands and a comma for decimals, giving 1250.5 EUR. A
  // bare 700 takes the currency of the workspace. What can't be read with certainty, such as
  // 'about 5k' or '500 kr', becomes 0 and is kept word for word in the notes, so nothing the
  // visitor wrote is lost.
  expect(data).toEqual(
    [
      { value: 1250.5, currency: 'EUR', notes: 'Call me' },
      { value: 0, currency: 'USD', notes: 'Call me\n\nValue: about 5k' },
      { value: 700, currency: 'USD', notes: 'Call me' },
      { value: 500, currency: 'GBP', notes: 'Call me' },
      { value: 0, currency: 'USD', notes: 'Call me\n\nValue: 500 kr' },
    ].map((deal) => ({ ...deal, source_id: source!.id })),
  )

  // One visitor who goes on sending closes the form for nobody else.
  const send = async (address: string) => {
    const headers = { 'x-forwarded-for': address, 'content-type': 'application/json' }
    const body = JSON.stringify({ email: 'lea@example.com' })
    const url = `${backend.context.url}/functions/v1/dealwright-webhook-inbound?key=dwt_form`
    return (await backend.app.request(url, { method: 'POST', headers, body })).status
  }
  // All at once, so that a limit which reads its count before writing it would let too many
  // through.
  const sent = await Promise.all(Array.from({ length: 70 }, () => send('192.0.2.1')))
  // Exactly twenty of the seventy pass. The next line sends from another address with the same key
  // and still gets in, so the count belongs to the sender and not to the form.
  expect(sent.filter((status) => status === 200)).toHaveLength(20)
  expect(await send('192.0.2.2')).toBe(200)
})

// A form without a script shows the answer as a page, so each has to be a sentence a visitor
// understands. The accept header is what marks such a request.
it('answers the visitor of a plain form in words', async () => {
  const send = async (body: string | FormData, key = 'dwt_form') => {
    const address = `http://backend.test/functions/v1/dealwright-webhook-inbound?key=${key}`
    const headers = { accept: 'text/html,*/*;q=0.8' }
    // Text is sent URL-encoded, `FormData` as multipart. `Request` sets the fitting content type
    // itself, including the boundary, so the headers must not name one.
    const form = typeof body === 'string' ? new URLSearchParams(body) : body
    const request = new Request(address, { method: 'POST', headers, body: form })
    const response = await backend.app.fetch(request)
    // Cuts off parameters such as the charset, leaving the bare type.
    return [response.headers.get('content-type')?.split(';')[0], await response.text()]
  }
  const whole = new FormData()
  whole.set('email', 'kim@example.com')
  // In the order of the texts below: no valid address, a name of 501 characters, an unknown key,
  // and a complete form. The unknown key gets a general apology, as the visitor can do nothing
  // about it.
  const answers = [
    await send('email=kim'),
    await send(`email=kim@example.com&name=${'x'.repeat(501)}`),
    await send('email=kim@example.com', 'dwt_old'),
    await send(whole),
  ]
  expect(answers).toEqual(
    [
      'An e-mail address is needed. Please go back and correct it.',
      'The name is too long. Please go back and correct it.',
      'Your message did not arrive. Please try again later.',
      'Thank you. We will get back to you.',
    ].map((text) => ['text/plain', text]),
  )
})

it('writes the audit log itself', async () => {
  // Ben may edit deals, yet he can write an entry neither into the table nor through the function.
  // The cast gets the row past the types, so that it is the database that refuses.
  const forged = { workspace_id: workspaceId, action: 'deleted', entity_type: 'deal' }
  const added = await ben.client.from('dealwright_audit_log').insert(forged as never)
  expect(added.error?.code).toBe('42501')
  const { error } = await ben.client.rpc('dealwright_log_action', {
    p_workspace_id: workspaceId,
    p_action: 'deleted',
    p_entity_type: 'deal',
  })
  expect(error?.code).toBe('42501')
  const deal = await addDeal(ben, 'Gone')
  await change(ben, deal.id, { value: 1000 })
  await change(ben, deal.id, { outcome: 'won' })
  await change(ben, deal.id, { value: 1_000_000 })
  await change(ben, deal.id, { deleted_at: new Date().toISOString() })
  const { data } = await ann.client
    .from('dealwright_audit_log')
    .select('user_id, action')
    .eq('entity_title', 'Gone')
    .order('created_at')
  // Four changes leave three entries. The value set while the deal was open isn't logged; the one
  // made after it was won is, as it alters a figure already counted.
  expect(data).toEqual(['won', 'changed', 'deleted'].map((action) => ({ user_id: ben.id, action })))
})

it('leaves no way around a deal’s history, or that of the figures', async () => {
  const [, second, third] = await stagesOf(ann)
  const deal = await addDeal(ann, 'Taken', { owner_id: ann.id })
  // As one that is called merged, or deleted for a moment.
  await change(ben, deal.id, { merged_into: deal.id })
  // The move takes place, and the deal is no longer marked as merged. Otherwise anybody could mark
  // a deal first and then move it without a trace.
  expect((await change(ben, deal.id, { stage_id: second!.id })).merged_into).toBeNull()
  await change(ben, deal.id, { deleted_at: new Date().toISOString() })
  await change(ben, deal.id, { stage_id: third!.id })
  await change(ben, deal.id, { deleted_at: null })
  const { data: moves } = await ann.client
    .from('dealwright_activities')
    .select('stage_id')
    .match({ deal_id: deal.id, type: 'stage_change' })
    .order('created_at')
  // The second move happened while the deal was deleted and is recorded all the same.
  expect(moves).toEqual([{ stage_id: second!.id }, { stage_id: third!.id }])

  // A merged deal would go on under a name of its own, and write into the other.
  const copy = await addDeal(ann, 'Copy')
  const ids = { p_primary_id: deal.id, p_duplicate_ids: [copy.id] }
  expect((await ben.client.rpc('dealwright_merge_deals', ids)).error).toBeNull()
  const back = await change(ben, copy.id, { deleted_at: null, merged_into: null })
  // The update raises no error but changes neither field: the copy stays deleted and still points
  // to the deal it went into.
  expect([back.deleted_at, back.merged_into]).toEqual([expect.any(String), deal.id])

  const rate = { workspace_id: workspaceId, from_currency: 'EUR', to_currency: 'USD', rate: 1000 }
  // With a rate of 1000, a single won deal in EUR would swell the totals, even if the rate is
  // removed right afterwards. So adding and removing it both leave an entry, as does the deal that
  // is won from the start, although it calls itself imported.
  await ben.client.from('dealwright_exchange_rates').insert(rate)
  await addDeal(ben, 'Won from nowhere', { outcome: 'won', currency: 'EUR', is_imported: true })
  await ben.client.from('dealwright_exchange_rates').delete().eq('workspace_id', workspaceId)
  await change(ben, deal.id, { company_name: 'Acme Inc' })
  await ben.client.rpc('dealwright_merge_companies', {
    p_workspace_id: workspaceId,
    p_name: 'Acme',
    p_company_id: 'acme',
    p_duplicate_names: ['Acme Inc'],
  })
  const { data: log } = await ann.client
    .from('dealwright_audit_log')
    .select('action, entity_title')
    .in('entity_type', ['exchange rate', 'closed deal', 'company'])
    .order('created_at')
  expect(log?.map(({ action, entity_title }) => `${action} ${entity_title}`)).toEqual([
    'added 1000 USD for 1 EUR',
    'added Won from nowhere',
    'removed 1000 USD for 1 EUR',
    'merged Acme',
  ])
})

/**
 * A rule with all that the database asks for, switched off. Tests spread it and change only what
 * they are about.
 */
const wholeRule = {
  id: 'r',
  name: 'Proposal',
  trigger: 'deal_created',
  enabled: false,
  conditions: [],
  actions: [],
}

it('keeps a rule that asks for a stage when that is renamed', async () => {
  // Both conditions hold the same text, but only the one on the stage may follow the renaming. The
  // quotation marks in the new name would break the stored JSON if it were pasted in unescaped.
  const condition = { field: 'stage', operator: 'equals', value: 'Proposal' }
  const other = { field: 'title', operator: 'equals', value: 'Proposal' }
  const rule = { ...wholeRule, conditions: [condition, other] }
  const table = () => ann.client.from('dealwright_settings')
  await table().insert({ workspace_id: workspaceId, key: 'automations', value: [rule] })
  const stages = () => ann.client.from('dealwright_stages')
  await stages().update({ name: 'The "offer"' }).eq('name', 'Proposal')
  const { data } = await table().select('value').eq('key', 'automations').single()
  const renamed = { ...condition, value: 'The "offer"' }
  expect(data?.value).toMatchObject([{ ...rule, conditions: [renamed, other] }])
  // Leaves the workspace without automations again for the tests that follow.
  await table().delete().eq('key', 'automations')
})

it('takes nothing that would keep everybody else from working', async () => {
  const long = ['x'.repeat(3_000_000)]
  const own = { workspace_id: workspaceId }
  const { client } = ben
  const refused = await Promise.all([
    client.from('dealwright_settings').insert({ ...own, key: 'notes', value: long }),
    // One that no screen could show would act unseen.
    client
      .from('dealwright_settings')
      .insert({ ...own, key: 'automations', value: [{ ...wholeRule, actions: null }] }),
    client.from('dealwright_contacts').insert({ ...own, name: 'Long', tags: long }),
    client.from('dealwright_custom_fields').insert({ ...own, name: 'Long', options: long }),
    client.rpc('dealwright_change_entry', { p_workspace_id: workspaceId, p_key: 'goals' }),
  ])
  // 23514 is a violated check in Postgres, so the limits lie in the tables themselves and hold for
  // each way of writing. The last call names neither a former nor a new entry and is turned down
  // by the function.
  const codes = refused.map(({ error }) => error?.code)
  expect(codes).toEqual(['23514', '23514', '23514', '23514', 'PT422'])
  // Postgres takes NaN for a number and sorts it above all others, so it would upset the order of
  // a column of deals.
  await expect(addDeal(ben, 'Nowhere', { position: 'NaN' })).rejects.toMatchObject({
    code: '23514',
  })
})

it('asks for the rates of each currency once it is used, also in a rule', async () => {
  const rates = { p_base_currency: 'USD', p_source: 'daily', p_rates: { EUR: 0.9 } }
  await backend.service.rpc('ledgra_store_fx_rates', rates)
  // Adds a deal in the given currency, asks for the rates, and counts the work that is waiting for
  // JPY.
  const asked = async (currency: string) => {
    await addDeal(eve, currency, { currency })
    await eve.client.rpc('dealwright_rates', { p_workspace_id: foreignWorkspaceId })
    const { data } = await backend.service
      .from('due_work')
      .select('payload')
      .eq('kind', 'dealwright-rates')
      .like('occasion', `${foreignWorkspaceId}% JPY`)
    return data?.length
  }
  // EUR has a stored rate and nobody uses JPY yet, hence 0. Once a deal is in JPY, its rate is
  // missing and one piece of work is queued.
  expect([await asked('EUR'), await asked('JPY')]).toEqual([0, 1])
  const condition = { field: 'value', operator: 'greater_than', value: '5', currency: 'CHF' }
  // No deal is in CHF; the currency occurs only inside a step of a rule, and that rule is switched
  // off. It has to be found there all the same.
  const rule = { ...wholeRule, workflowSteps: [{ type: 'condition', condition }] }
  await eve.client
    .from('dealwright_settings')
    .insert({ workspace_id: foreignWorkspaceId, key: 'automations', value: [rule] })
  const used = { p_base_currency: 'USD', p_source: 'daily', p_rates: { CHF: 0.8 } }
  await backend.service.rpc('ledgra_store_fx_rates', used)
  const { data } = await eve.client.rpc('dealwright_rates', { p_workspace_id: foreignWorkspaceId })
  // Stored are 0.8 CHF for one USD, while the answer gives the worth of one CHF: 1 / 0.8 = 1.25
  // USD.
  expect(data).toContainEqual({ currency: 'CHF', rate: 1.25, base: 'USD' })
})

it('hides everything on a reset, and brings it back without what was deleted before', async () => {
  const titles = async () =>
    (
      await ann.client
        .from('dealwright_deals')
        .select('title')
        .is('deleted_at', null)
        .order('title')
    ).data!.map(({ title }) => title)
  // Earlier tests have deleted deals, such as 'Gone'. Comparing with this list shows that undoing
  // the reset doesn't revive them.
  const before = await titles()
  const reset = (person: TestUser) =>
    person.client.rpc('dealwright_reset', { p_workspace_id: workspaceId })
  expect((await reset(ben)).error?.code).toBe('42501')
  expect((await reset(ann)).error).toBeNull()
  expect(await titles()).toEqual([])
  const undone = await ann.client.rpc('dealwright_undo_reset', { p_workspace_id: workspaceId })
  expect(undone.error).toBeNull()
  expect(await titles()).toEqual(before)
})

it('reminds the owner of a deal once', async () => {
  // A date in UTC, shifted by whole days of 86,400,000 milliseconds.
  const day = (shift: number) =>
    new Date(Date.now() + shift * 86_400_000).toISOString().slice(0, 10)
  const reminder = {
    id: 'soon',
    name: 'Soon',
    type: 'close_date',
    enabled: true,
    closeDateDays: 3,
    closeDateDirection: 'before',
    notificationMessage: 'Closes soon',
  }
  await ann.client
    .from('dealwright_settings')
    .upsert(
      { workspace_id: workspaceId, key: 'smartReminders', value: [reminder] },
      { onConflict: 'workspace_id,key' },
    )
  // Due in three days, with a reminder three days before, so the condition becomes true today.
  await addDeal(ann, 'Due', { owner_id: ann.id, expected_close_date: day(3) })
  const remind = (since: string) =>
    backend.context.engine.asOwner((db) =>
      db.query('select app.dealwright_remind($1, $2)', [workspaceId, since]),
    )
  // The day before yesterday, so that it holds around midnight, too.
  await remind(day(-2))
  // The second run covers today once more. The notice from the first must keep it from sending
  // another, so exactly one is found below.
  await remind(day(0))
  const { data } = await ann.client.from('notices').select('title').eq('title', 'Closes soon')
  expect(data).toHaveLength(1)
})
