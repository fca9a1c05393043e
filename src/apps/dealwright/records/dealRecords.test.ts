/*
 * Checks against a test backend what the database and its functions do with deals: rights,
 * automations, deletion, merging, exchange rates and shared proposals. Apart from the first test,
 * which makes workspaces of its own, the tests work in the one that `beforeAll` sets up, and so
 * share its stages, rules and rates. They must therefore run in order, and several remove their
 * webhook or rules at the end. Work that falls due is set going by calling `run-due-work`, after
 * which the rows are read back.
 */
import { createHash } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

/**
 * ann creates the shared workspace, ben may edit in it, vic may only read, and eve belongs to a
 * different one.
 */
let backend: TestBackend
let ann: TestUser
let ben: TestUser
let vic: TestUser
let eve: TestUser
let workspaceId: string
let stages: { id: string; name: string; pipeline_id: string }[]

beforeAll(async () => {
  backend = await openTestBackend({ ALLOW_LOCAL_CALLS: 'true' })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  vic = await backend.user('vic')
  eve = await backend.user('eve')
  workspaceId = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
  // With a workspace of her own, eve is an ordinary user whose refusals below come from not being
  // a member.
  await backend.workspace(eve)
  // Two people who open the app at once make one pipeline.
  const begun = await Promise.all(
    [ann, ben].map(({ client }) => client.rpc('dealwright_begin', { p_workspace_id: workspaceId })),
  )
  expect(begun.map(({ error }) => error)).toEqual([null, null])
  const { data } = await ann.client.from('dealwright_stages').select().order('position')
  stages = data!
  // The select has no filter, so a second pipeline from the two calls would show up as extra
  // stages. Later tests use the indexes: 0 is Lead, 4 is Won.
  expect(stages.map(({ name }) => name)).toEqual([
    'Lead',
    'Qualified',
    'Proposal',
    'Negotiation',
    'Won',
  ])
})
afterAll(() => backend.close())

it('begins in the currency of the books, else of the shares, until there is a choice or a deal', async () => {
  const fay = await backend.user('fay')
  // Returns the values of all stored settings of the workspace, so an empty list means that no
  // currency was settled.
  const begin = async (id: string) => {
    await fay.client.rpc('dealwright_begin', { p_workspace_id: id }).throwOnError()
    const settings = fay.client.from('dealwright_settings').select('value').eq('workspace_id', id)
    return (await settings).data?.map(({ value }) => value)
  }
  const addShares = async (id: string) => {
    const p_company_id = await backend.company(fay, id)
    const change = { p_company_id, p_patch: { currency: 'CHF' } }
    await fay.client.rpc('sharewick_merge_settings', change).throwOnError()
  }
  const addBooks = (workspace_id: string) =>
    fay.client
      .from('ledgra_companies')
      .insert({ workspace_id, name: 'Mill', base_currency: 'EUR' })
      .throwOnError()

  // The shares come first and the books second, yet EUR wins: what counts is the kind of company,
  // not which was there earlier.
  const both = await backend.workspace(fay)
  await addShares(both)
  await addBooks(both)
  expect(await begin(both)).toEqual(['EUR'])

  // The pipeline was there before the company.
  const late = await backend.workspace(fay)
  // With neither books nor shares there is nothing to go by, so nothing is stored and a later call
  // can still decide.
  expect(await begin(late)).toEqual([])
  await addShares(late)
  // Contracts are added up in it before anybody has opened the deals.
  const ofLate = { p_workspace_id: late }
  const figures = (await fay.client.rpc('pactora_figures', ofLate).throwOnError()).data
  expect(figures).toMatchObject({ currency: 'CHF' })
  const lease = { p_contract: { workspace_id: late, title: 'Lease' } }
  const drawn = await fay.client.rpc('pactora_draw_up', lease).throwOnError()
  expect(drawn.data).toMatchObject({ currency: 'CHF' })
  // ann isn't a member of this workspace and gets null, although fay's company there has a
  // currency.
  expect((await ann.client.rpc('company_currency', ofLate)).data).toBeNull()
  expect(await begin(late)).toEqual(['CHF'])
  await addBooks(late)
  // CHF was stored by the call before, so books in EUR no longer change it.
  expect(await begin(late)).toEqual(['CHF'])

  // A program may bring the first deal before anybody looks again.
  const shop = await backend.workspace(fay)
  // Begun before the books exist, so no currency is stored when the order comes in.
  await begin(shop)
  await addBooks(shop)
  // The table holds only the hash of the key, while the request below sends the key itself.
  await fay.client
    .from('dealwright_api_keys')
    .insert({
      workspace_id: shop,
      name: 'Shop',
      key_hash: createHash('sha256').update('dwt_shop').digest('hex'),
      key_prefix: 'dwt_shop',
      permissions: ['create_deal'],
      created_by: fay.id,
    })
    .throwOnError()
  const order = { action: 'create_deal', title: 'Order' }
  const headers = { authorization: 'Bearer dwt_shop' }
  await backend.client().functions.invoke('dealwright-api', { body: order, headers })
  const sold = fay.client.from('dealwright_deals').select('currency').eq('workspace_id', shop)
  // The order named no currency and nobody called `begin` again, so EUR was found while the deal
  // was being added.
  expect((await sold).data).toEqual([{ currency: 'EUR' }])

  const used = await backend.workspace(fay)
  await begin(used)
  const pipeline = fay.client.from('dealwright_stages').select().eq('workspace_id', used)
  const { data: stage } = await pipeline.limit(1).single()
  await fay.client
    .from('dealwright_deals')
    .insert({
      workspace_id: used,
      pipeline_id: stage!.pipeline_id,
      stage_id: stage!.id,
      title: 'Sold in dollars',
    })
    .throwOnError()
  await addBooks(used)
  // The deal was there before the books, so no currency is chosen from them any more.
  expect(await begin(used)).toEqual([])
})

/**
 * Runs as the database owner, for what the tests don't do through a user's client: reading
 * deliveries, ageing a row or changing a role.
 */
const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/**
 * Inserts as ben, so each use also needs an editor's rights. The deal lands in Lead unless `more`
 * names another stage, which must come with its pipeline.
 */
async function addDeal(title: string, more: object = {}) {
  const row = {
    workspace_id: workspaceId,
    pipeline_id: stages[0]!.pipeline_id,
    stage_id: stages[0]!.id,
    title,
    ...more,
  }
  const { data, error } = await ben.client.from('dealwright_deals').insert(row).select().single()
  if (error) throw error
  return data
}
/**
 * Reads as ann what ben mostly wrote, so the result has passed through another member's rights.
 */
const dealOf = async (id: string) =>
  (await ann.client.from('dealwright_deals').select().eq('id', id).single()).data!
const storyOf = async (id: string) =>
  (
    await ann.client.from('dealwright_activities').select().eq('deal_id', id).order('created_at')
  ).data!.map(({ title }) => title)

it('lets viewers read, editors write and admins manage', async () => {
  const deal = await addDeal('Roof')
  // Asks back only the id, because `secret` and `headers` can't be read even by ann, as the table
  // of rights below shows.
  const { data: hook } = await ann.client
    .from('dealwright_webhooks')
    .insert({
      workspace_id: workspaceId,
      name: 'A',
      url: 'https://a.example',
      secret: 's3cret',
      headers: { authorization: 'key' },
    })
    .select('id')
    .single()
  expect(hook).toBeTruthy()
  // ann writes this but names ben as the author. `edit` below still comes out as 'ann' alone, so
  // the name gives ben no right to it.
  const { data: comment } = await ann.client
    .from('dealwright_deal_comments')
    .insert({ deal_id: deal.id, content: 'Call them', user_id: ben.id } as never)
    .select()
    .single()

  const move = (person: TestUser) =>
    person.client.from('dealwright_deals').update({ position: 2 }).eq('id', deal.id).select('id')
  // An update that the row rules filter out ends without an error and with an empty list. Checking
  // only for errors would count it as allowed, so an empty list counts as refused too.
  const allowed = async (work: PromiseLike<{ data: unknown; error: unknown }>) => {
    const { data, error } = await work
    return !error && (!Array.isArray(data) || data.length > 0)
  }
  const rename = (person: TestUser) =>
    person.client
      .from('dealwright_stages')
      .update({ name: 'Lead' })
      .eq('id', stages[0]!.id)
      .select('id')
  const edit = (person: TestUser) =>
    person.client
      .from('dealwright_deal_comments')
      .update({ content: `Forget them, says ${person.email}` })
      .eq('id', comment!.id)
      .select('id')
  // Passes no duplicates, so it asks only whether the person may call the function.
  const merge = (person: TestUser) =>
    person.client.rpc('dealwright_merge_deals', { p_primary_id: deal.id, p_duplicate_ids: [] })
  const secret = (person: TestUser) =>
    person.client.from('dealwright_webhooks').select('id, secret')
  const headers = (person: TestUser) => person.client.from('dealwright_webhooks').select('headers')
  const hooks = (person: TestUser) => person.client.from('dealwright_webhooks').select('id')

  const tried = { move, rename, edit, merge, secret, headers, hooks }
  const may: Record<string, string> = {}
  for (const [name, attempt] of Object.entries(tried)) {
    // The four try at once, but `Promise.all` keeps their order, so the names can be compared as
    // one text.
    const who = await Promise.all(
      Object.entries({ ann, ben, vic, eve }).map(async ([key, person]) =>
        (await allowed(attempt(person))) ? key : '',
      ),
    )
    may[name] = who.filter(Boolean).join(' ')
  }
  // ann sees the webhook under `hooks` but gets neither `secret` nor `headers`: the row is open to
  // her, those columns are not.
  expect(may).toEqual({
    move: 'ann ben',
    rename: 'ann',
    edit: 'ann',
    merge: 'ann ben',
    secret: '',
    headers: '',
    hooks: 'ann',
  })
  // What nobody can read is not sent elsewhere either.
  const redirect = (url: string, own?: object) =>
    ann.client
      .from('dealwright_webhooks')
      .update({ url, ...(own && { headers: own as never }) })
      .eq('id', hook!.id)
  // A new path on the same host keeps the stored headers. Another host is refused until the
  // headers are given anew.
  expect((await redirect('https://a.example/new')).error).toBeNull()
  expect((await redirect('https://b.example')).error?.message).toContain('Enter the headers again')
  expect((await redirect('https://b.example', { authorization: 'other' })).error).toBeNull()
  await ann.client.from('dealwright_webhooks').delete().eq('id', hook!.id)
})

it('does what follows from a change, whoever made it, and nothing after an import', async () => {
  // Listens to two events only, so the move to another stage below must leave no delivery.
  const { data: hook } = await ann.client
    .from('dealwright_webhooks')
    .insert({
      workspace_id: workspaceId,
      name: 'B',
      url: 'https://b.example',
      events: ['deal.created', 'deal.won'],
    })
    .select('id')
    .single()
  // Large, with 5000, meets the condition and Small, with 10, does not. The label and the activity
  // show which of them the rule reached.
  const rule = {
    id: 'r1',
    name: 'Celebrate',
    trigger: 'deal_won',
    enabled: true,
    conditions: [{ field: 'value', operator: 'greater_than', value: 1000 }],
    actions: [
      { type: 'change_label', config: { label: 'renewal' } },
      { type: 'log_activity', config: { title: 'Say thank you', type: 'note' } },
    ],
  }
  // Has an operator that doesn't exist. Large would otherwise carry the label 'unclear' as well,
  // so a condition that can't be understood must not count as met.
  const unclear = {
    ...rule,
    id: 'r2',
    conditions: [{ field: 'value', operator: 'feels_like', value: 1000 }],
    actions: [{ type: 'change_label', config: { label: 'unclear' } }],
  }
  await ben.client
    .from('dealwright_settings')
    .insert({ workspace_id: workspaceId, key: 'automations', value: [rule, unclear] })

  // Old is worth 9000 and already won, so it would meet the rule if it weren't marked as imported.
  // The three are added at once, which is why no check depends on their order.
  const [large, small, imported] = await Promise.all([
    addDeal('Large', { value: 5000 }),
    addDeal('Small', { value: 10 }),
    addDeal('Old', { value: 9000, outcome: 'won', is_imported: true, probability: 70 }),
  ])
  // Only Large is moved by hand, which gives its story one entry more before the win.
  await ben.client.from('dealwright_deals').update({ stage_id: stages[1]!.id }).eq('id', large.id)
  for (const { id } of [large, small]) {
    await ben.client
      .from('dealwright_deals')
      .update({ outcome: 'won', outcome_reason: 'Best price' })
      .eq('id', id)
  }
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()

  // The update set only the outcome and its reason. The probability of 100 and the last stage were
  // added by the database.
  expect(await dealOf(large.id)).toMatchObject({
    probability: 100,
    stage_id: stages.at(-1)!.id,
    labels: ['renewal'],
    closed_rate: 1,
  })
  expect(await dealOf(small.id)).toMatchObject({ probability: 100, labels: [] })
  // The imported deal keeps its 70 and stays in Lead, although a won deal would otherwise get 100
  // and move to Won.
  expect(await dealOf(imported.id)).toMatchObject({ probability: 70, stage_id: stages[0]!.id })
  expect(await storyOf(large.id)).toEqual(['Moved to Qualified', 'Moved to Won', 'Say thank you'])
  // Sorted by event and title, because deals added at the same time may be reported in either
  // order.
  const told = await sql<{ event: string; title: string }>(
    `select event, payload #>> '{deal,title}' as title from public.webhook_deliveries where webhook_id = $1 order by 1, 2`,
    [hook!.id],
  )
  // Small is reported as won although the rule passed it over, since webhooks don't look at the
  // rules' conditions. Old is missing from both events.
  expect(told).toEqual([
    { event: 'deal.created', title: 'Large' },
    { event: 'deal.created', title: 'Small' },
    { event: 'deal.won', title: 'Large' },
    { event: 'deal.won', title: 'Small' },
  ])
  await ann.client.from('dealwright_webhooks').delete().eq('id', hook!.id)
})

it('acts once on a deal that rules move to and fro, and no more on what was taken back', async () => {
  // The id doubles as the name, by which `runsOf` tells the runs apart. A wait lasts one day, so a
  // run that reaches it is still active when the test looks.
  const rule = (id: string, trigger: string, ...steps: [string, object][]) => ({
    id,
    name: id,
    trigger,
    enabled: true,
    conditions: [],
    actions: [],
    workflowSteps: steps.map(([type, config], i) =>
      type === 'wait'
        ? { id: String(i), type, delayDays: 1 }
        : { id: String(i), type: 'action', actionType: type, config },
    ),
  })
  // Each of these two moves the deal to where the other one is triggered again, so without a limit
  // they would go on forever.
  const there = rule('there', 'stage_changed', ['move_to_stage', { stageId: stages[1]!.id }])
  const back = rule('back', 'stage_changed', ['move_to_stage', { stageId: stages[2]!.id }])
  const thank = rule('thank', 'deal_won', ['wait', {}], ['log_activity', { title: 'Thank you' }])
  const greet = rule('greet', 'deal_created', ['wait', {}], ['log_activity', { title: 'Hello' }])
  // Replaces the whole list of rules. The conflict target matters because the test before has
  // already stored a row under this key.
  const keep = (value: object[]) =>
    ben.client
      .from('dealwright_settings')
      .upsert(
        { workspace_id: workspaceId, key: 'automations', value: value as never },
        { onConflict: 'workspace_id,key' },
      )
      .throwOnError()
  const change = (id: string, values: object) =>
    ben.client.from('dealwright_deals').update(values).eq('id', id).throwOnError()
  const runsOf = async (id: string) =>
    (
      await ben.client
        .from('dealwright_runs')
        .select('name, status')
        .eq('deal_id', id)
        .order('name')
    ).data
  const work = async () =>
    expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()

  await keep([there, back])
  const restless = await addDeal('Restless')
  await change(restless.id, { stage_id: stages[3]!.id })
  await work()
  // One run for each rule: the moves made by the rules themselves started no further ones.
  expect(await runsOf(restless.id)).toEqual([
    { name: 'back', status: 'completed' },
    { name: 'there', status: 'completed' },
  ])

  await keep([thank, greet])
  // `greet` starts when the deal is added and `thank` when it is won, and both then wait for a
  // day.
  const taken = await addDeal('Taken back')
  await change(taken.id, { outcome: 'won' })
  await work()
  await change(taken.id, { outcome: 'open' })
  // Reopening takes back the win, so `thank` ends. The deal was still created, so `greet` goes on
  // waiting.
  expect(await runsOf(taken.id)).toEqual([
    { name: 'greet', status: 'active' },
    { name: 'thank', status: 'ended' },
  ])
  await keep([thank, { ...greet, enabled: false }])
  // Switching a rule off also ends its waiting runs, not just future ones.
  expect(await runsOf(taken.id)).toContainEqual({ name: 'greet', status: 'ended' })
  // Leaves no rules behind that could act on the deals of later tests.
  await keep([])
})

it('keeps a deleted deal for a month, and tells once what became of it meanwhile', async () => {
  const { data: hook } = await ann.client
    .from('dealwright_webhooks')
    .insert({
      workspace_id: workspaceId,
      name: 'W',
      url: 'https://w.example',
      events: ['deal.won'],
    })
    .select('id')
    .single()
  // The deal gets a pipeline of its own, so that this one can be deleted while the deal is in the
  // bin.
  const { data: pipelineId } = await ann.client.rpc('dealwright_create_pipeline', {
    p_workspace_id: workspaceId,
    p_name: 'Short-lived',
  })
  const { data: stage } = await ann.client
    .from('dealwright_stages')
    .select('id, pipeline_id')
    .eq('pipeline_id', pipelineId!)
    .limit(1)
    .single()
  const { id } = await addDeal('Won in the bin', { stage_id: stage!.id, pipeline_id: pipelineId })
  const change = async (fields: object) => {
    const { error } = await ben.client.from('dealwright_deals').update(fields).eq('id', id)
    expect(error).toBeNull()
  }
  // Selects no columns, since only the number of rows matters.
  const told = () => sql('select from public.webhook_deliveries where webhook_id = $1', [hook!.id])
  const daysLater = async (days: number) => {
    // In the `replica` role ordinary triggers don't fire, so the update can set `updated_at` back
    // undisturbed. The setting must be in force before the update, hence the materialized step
    // that the update reads from, and it ends with the transaction.
    await sql(
      `with quiet as materialized (select set_config('session_replication_role', 'replica', true))
       update public.dealwright_deals set updated_at = now() - make_interval(days => $2) from quiet where id = $1`,
      [id, days],
    )
    // Runs the daily clean-up by hand, then returns 1 if the row is still there and 0 if it is
    // gone.
    const { error } = await backend.service.rpc('dealwright_daily', { p_workspace_id: workspaceId })
    expect(error).toBeNull()
    return (await sql('select from public.dealwright_deals where id = $1', [id])).length
  }

  const deleted_at = new Date().toISOString()
  await change({ deleted_at })
  await change({ outcome: 'won' })
  // A win in the bin is held back, not reported.
  expect(await told()).toHaveLength(0)
  // The deleted deal doesn't stand in the way of deleting its pipeline.
  const removed = await ann.client.rpc('dealwright_delete_pipeline', { p_pipeline_id: pipelineId! })
  expect(removed.error).toBeNull()
  expect(await daysLater(29)).toBe(1)
  await change({ deleted_at: null })
  // Coming back releases the report of the win. The second round of deleting and restoring below
  // must not send it again.
  expect(await told()).toHaveLength(1)
  await change({ deleted_at })
  await change({ deleted_at: null })
  expect(await told()).toHaveLength(1)
  // Its own pipeline is gone, so the restored deal is found in the workspace's first one.
  expect((await dealOf(id)).pipeline_id).toBe(stages[0]!.pipeline_id)

  await change({ deleted_at })
  // 29 days left the row in place and 31 remove it, so the limit lies between them.
  expect(await daysLater(31)).toBe(0)
  await ann.client.from('dealwright_webhooks').delete().eq('id', hook!.id)
})

it('ends a series of mails at once, and says why, where no mail server is set up', async () => {
  const { id } = await addDeal('Greeted', { contact_email: 'zoe@example.com' })
  // No delay, so the first mail is due as soon as the work runs.
  const steps = [{ subject: 'Hello', body: 'Hi', delayDays: 0 }]
  const started = await ben.client.rpc('dealwright_start_sequence', {
    p_deal_id: id,
    p_sequence: { name: 'Greeting', steps },
  })
  expect(started.error).toBeNull()
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const { data: run } = await ben.client
    .from('dealwright_runs')
    .select('status')
    .eq('deal_id', id)
    .eq('kind', 'sequence')
    .single()
  expect(run).toEqual({ status: 'failed' })
  // Notices point to their deal through `place`, which is how the test finds those of this deal.
  const { data: notice } = await ben.client
    .from('notices')
    .select('title, message')
    .eq('place', `?deal=${id}`)
  expect(notice).toContainEqual({
    title: '“Greeting” stopped',
    message: expect.stringContaining('No mail server is set up'),
  })

  // Whoever began it, and has the deal, may read nothing here by then.
  const left = await addDeal('Left behind', { contact_email: 'z@x.example', owner_id: ben.id })
  const p_sequence = { name: 'Farewell', steps }
  await ben.client.rpc('dealwright_start_sequence', { p_deal_id: left.id, p_sequence })
  // A second way to reach ben: the rule tells the owner of a lost deal, while the series above
  // tells whoever began it.
  const notify = { type: 'send_notification', config: { message: 'Ask them why' } }
  const rule = {
    id: 'n',
    name: 'Tell',
    trigger: 'deal_lost',
    enabled: true,
    conditions: [],
    actions: [notify],
  }
  await ben.client
    .from('dealwright_settings')
    .upsert(
      { workspace_id: workspaceId, key: 'automations', value: [rule] },
      { onConflict: 'workspace_id,key' },
    )
    .throwOnError()
  const lost = await addDeal('Lost', { owner_id: ben.id })
  const closed = { outcome: 'lost', outcome_reason: 'Price' }
  await ben.client.from('dealwright_deals').update(closed).eq('id', lost.id).throwOnError()
  // Changes ben's role in all workspaces he belongs to, not just this one.
  const makeBen = (role: string) =>
    sql('update public.workspace_members set role = $1 where user_id = $2', [role, ben.id])
  // The role drops only after the series and the loss are recorded, so the work meets someone who
  // has meanwhile lost the right to read.
  await makeBen('guest')
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  // Later tests write as ben, so he must be an editor again.
  await makeBen('editor')
  const { data: told } = await ann.client
    .from('notices')
    .select('title')
    .in('place', [`?deal=${left.id}`, `?deal=${lost.id}`])
    .order('title')
  // Both messages reach ann instead of being lost with ben's rights.
  expect(told).toEqual([{ title: 'Ask them why' }, { title: '“Farewell” stopped' }])
})

it('merges deals whole or not at all, and hands on what still reaches a duplicate', async () => {
  const { data: field } = await ben.client
    .from('dealwright_custom_fields')
    .insert({ workspace_id: workspaceId, name: 'Size' })
    .select()
    .single()
  // The note and the custom value go only to the second deal, so whatever the first one shows
  // later came from the merge.
  const [one, two] = [await addDeal('Barn'), await addDeal('The barn')]
  const note = (dealId: string, title: string) =>
    ben.client
      .from('dealwright_activities')
      .insert({ workspace_id: workspaceId, deal_id: dealId, title })
  await note(two.id, 'Called')
  await ben.client
    .from('dealwright_deal_custom_values')
    .insert({ workspace_id: workspaceId, deal_id: two.id, field_id: field!.id, value: 'L' })

  const merge = (fields: object) =>
    ben.client.rpc('dealwright_merge_deals', {
      p_primary_id: one.id,
      p_duplicate_ids: [two.id],
      p_fields: fields as never,
    })
  // What breaks off at its last step has changed nothing.
  expect((await merge({ value: -5 })).error).toBeTruthy()
  // The note still hangs on the duplicate, so the refused value of -5 also undid the steps before
  // it.
  expect(await storyOf(two.id)).toEqual(['Called'])
  expect((await merge({ value: 700 })).error).toBeNull()

  // The duplicate is written to after the merge, as by someone whose page doesn't know of it yet.
  // The note and the priority must arrive at the deal that was kept.
  await note(two.id, 'Written on the train')
  await ben.client.from('dealwright_deals').update({ priority: 'urgent' }).eq('id', two.id)
  // Only the value was passed as a field, so the title stays 'Barn'; 'urgent' came through the
  // duplicate's id.
  expect(await dealOf(one.id)).toMatchObject({ title: 'Barn', value: 700, priority: 'urgent' })
  expect(await storyOf(one.id)).toEqual(['Called', 'Merged: The barn', 'Written on the train'])
  const { data: values } = await ben.client
    .from('dealwright_deal_custom_values')
    .select('value')
    .eq('deal_id', one.id)
  // The first deal had no size, so it takes over the duplicate's.
  expect(values).toEqual([{ value: 'L' }])
})

it('corrects the copies of a contact that were equal, and merges two spellings', async () => {
  const add = async (name: string, email: string, more: object = {}) =>
    (
      await ben.client
        .from('dealwright_contacts')
        .insert({ workspace_id: workspaceId, name, email, ...more })
        .select()
        .single()
    ).data!
  // The page says when it wrote a row, which may be long before it is connected again.
  const firm = { company: 'Firm L', company_id: 'firm-l', created_at: '2026-12-01T08:00:00Z' }
  // The awaits inside the list run one after the other, so Ida is stored before Ida L.
  const [ida, eda] = [
    await add('Ida', 'ida@old.example', { tags: ['fair'], ...firm }),
    await add('Ida L', 'i@l.example', { phone: '123', tags: ['fair', 'vip'] }),
  ]
  const contact = { contact_id: ida.id, contact_name: 'Ida' }
  // This deal is linked to Ida but holds a different address, so a change of hers must leave it
  // alone. The next one holds exactly her old address and must follow.
  const own = await addDeal('Own address', { ...contact, contact_email: 'work@x.example' })
  const copy = await addDeal('Copied', { ...contact, contact_email: 'ida@old.example' })
  const other = await addDeal('Other', { contact_id: eda.id, contact_email: 'i@l.example' })
  await ben.client.from('dealwright_contacts').update({ email: 'ida@new.example' }).eq('id', ida.id)
  const merged = await ben.client.rpc('dealwright_merge_contacts', {
    p_primary_id: ida.id,
    p_duplicate_ids: [eda.id],
  })
  expect(merged.data).toBe(1)
  const kept = await ben.client.from('dealwright_contacts').select().eq('id', ida.id).single()
  // Ida had no phone number and takes that of the duplicate. Her name stays, and 'fair', which
  // both had, appears once.
  expect(kept.data).toMatchObject({ name: 'Ida', phone: '123', tags: ['fair', 'vip'] })
  const found = await Promise.all([own, copy, other].map(({ id }) => dealOf(id)))
  // The third deal belonged to the duplicate and now carries Ida's new address.
  expect(found.map(({ contact_email }) => contact_email)).toEqual([
    'work@x.example',
    'ida@new.example',
    'ida@new.example',
  ])
  const { data: history } = await ben.client
    .from('dealwright_activities')
    .select('title, description')
    .eq('deal_id', other.id)
  // The duplicate's address and number are written into the story of its deal, so they can still
  // be looked up there.
  expect(history).toEqual([{ title: 'Merged contact: Ida L', description: 'i@l.example\n123' }])
  const itself = { p_primary_id: ida.id, p_duplicate_ids: [ida.id] }
  // A contact can't be its own duplicate, or the merge would remove the row it is meant to keep.
  expect((await ben.client.rpc('dealwright_merge_contacts', itself)).error).toBeTruthy()
})

it('values closed deals at the rate of their day, and leaves out what has none', async () => {
  const rate = (from_currency: string, to_currency: string, value: number) =>
    ben.client
      .from('dealwright_exchange_rates')
      .upsert(
        { workspace_id: workspaceId, from_currency, to_currency, rate: value },
        { onConflict: 'workspace_id,from_currency,to_currency' },
      )
  await rate('EUR', 'USD', 1.1)
  // Stored only from dollars into francs. The rates below need the other direction, 1 / 0.8 =
  // 1.25.
  await rate('USD', 'CHF', 0.8)
  const closed = await addDeal('Sold in euros', { value: 100, currency: 'EUR' })
  const francs = await addDeal('In francs', { value: 80, currency: 'CHF' })
  // No rate is stored for this currency, so it must be missing from the list below rather than
  // count as 1.
  await addDeal('In nothing known', { value: 5, currency: 'XTS' })
  await ben.client.from('dealwright_deals').update({ outcome: 'won' }).eq('id', closed.id)
  await rate('EUR', 'USD', 2)
  // The rate rose to 2 after the deal was closed, but the deal keeps the 1.1 of its closing.
  expect(await dealOf(closed.id)).toMatchObject({ closed_rate: 1.1, closed_currency: 'USD' })
  // Nobody writes that rate by hand.
  await ben.client.from('dealwright_deals').update({ closed_rate: 9 }).eq('id', closed.id)
  expect((await dealOf(closed.id)).closed_rate).toBe(1.1)
  const { data: rates } = await vic.client.rpc('dealwright_rates', { p_workspace_id: workspaceId })
  expect(Object.fromEntries(rates!.map((each) => [each.currency, each.rate]))).toEqual({
    CHF: 1.25,
    EUR: 2,
    USD: 1,
  })
  // Francs and euros each have a rate into dollars, and so into each other.
  const inEuros = { p_deal_id: francs.id, p_currency: 'EUR' }
  // 80 francs at 1.25 are 100 dollars, and at 2 dollars to the euro that makes 50 euros. The
  // comparison allows for rounding.
  expect((await backend.service.rpc('dealwright_worth', inEuros)).data).toBeCloseTo(50)
  // vic, a viewer, may read the rates, but eve from outside gets an error.
  expect(
    (await eve.client.rpc('dealwright_rates', { p_workspace_id: workspaceId })).error,
  ).toBeTruthy()
})

it('moves a pipeline into another one only where each deal gets a place', async () => {
  const { data: source } = await ann.client.rpc('dealwright_create_pipeline', {
    p_workspace_id: workspaceId,
    p_name: 'Partners',
  })
  const { data: own } = await ann.client
    .from('dealwright_stages')
    .select()
    .eq('pipeline_id', source!)
    .order('position')
  // Placed in the second stage, so a mapping that covers only the first one misses it.
  const deal = await addDeal('Partner deal', { pipeline_id: source, stage_id: own![1]!.id })
  const merge = (mapped: object) =>
    ann.client.rpc('dealwright_merge_pipelines', {
      p_target_id: stages[0]!.pipeline_id,
      p_source_id: source!,
      p_stages: mapped as never,
    })
  expect((await merge({ [own![0]!.id]: stages[0]!.id })).error?.message).toMatch(/no place/)
  // The refusal left the deal where it was.
  expect((await dealOf(deal.id)).stage_id).toBe(own![1]!.id)
  // Only the stage that holds a deal is mapped. The empty ones need no counterpart.
  expect((await merge({ [own![1]!.id]: stages[2]!.id })).error).toBeNull()
  expect((await dealOf(deal.id)).stage_id).toBe(stages[2]!.id)
})

it('shows a customer only what was ticked, and keeps the first answer', async () => {
  // The value, the note and the probability are distinctive enough to be searched for in the
  // answer as text.
  const deal = await addDeal('Bridge', { value: 4321, notes: 'They can pay more', probability: 63 })
  const share = async (settings: object, logoUrl = '') =>
    (
      await ben.client.rpc('dealwright_share_deal', {
        p_deal_id: deal.id,
        p_title: '',
        p_description: 'Hello',
        p_branding: { logoUrl },
        p_settings: settings as never,
        p_attachment_ids: [],
        p_expires_at: null as never,
      })
    ).data!
  // The client isn't signed in; like a customer, it has nothing but the token.
  const call = (body: object) => backend.client().functions.invoke('dealwright-proposal', { body })

  const token = await share({ showValue: false, requireApproval: true })
  const { data: shown } = await call({ token })
  expect(shown.proposal).toMatchObject({ title: 'Bridge — Proposal', asksForAnswer: true })
  // Searches the whole answer, so a hidden figure is found in whatever field it turns up.
  expect(JSON.stringify(shown)).not.toMatch(/4321|pay more|63/)

  // A logo comes along; one from elsewhere would tell its server who reads the proposal.
  const logo = `data:image/png;base64,${'A'.repeat(100_000)}`
  const { data: looked } = await call({ token: await share({}, logo) })
  // No colour was passed, so the one expected here is the default.
  expect(looked.proposal).toMatchObject({ logoUrl: logo, accentColor: '#14b8a6' })
  // The share is refused altogether: no token comes back and no row is left, as the count of three
  // below confirms.
  expect(await share({}, 'https://elsewhere.example/logo.png')).toBeNull()

  const answer = (approves: boolean) => call({ token, answer: { approves, name: 'Zoe' } })
  expect((await answer(true)).data.proposal.answer).toBe('approved')
  // The second answer gets an error instead of replacing the approval.
  expect((await answer(false)).error).toBeTruthy()

  const revoked = await share({ requireApproval: true })
  const { data: ended } = await ben.client
    .from('dealwright_deal_shares')
    .update({ status: 'revoked' })
    .match({ deal_id: deal.id, status: 'active' })
    .select('id')
  // Three shares were made: the one that was answered, the one with the logo and the last. An
  // answer doesn't end a share, so all three were still active.
  expect(ended).toHaveLength(3)
  const late = { token: revoked, answer: { approves: true, name: 'Zoe' } }
  // This share was never answered, so the error comes from the revocation and not from an earlier
  // answer.
  expect((await call(late)).error).toBeTruthy()
})
