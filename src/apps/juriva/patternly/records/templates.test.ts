/*
 * Checks the rules for templates against a test backend: saving, approval, fields, public links,
 * notices, figures and the session log. Much of what is tested lives in database functions and
 * access rules, so the tests act as real users and read the outcome back. Ann, Ben, a stranger and
 * one workspace are set up once and shared by all tests, which therefore add templates of their
 * own. Where counts for a whole workspace matter, a test uses a fresh workspace or a span of days
 * of its own.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { mergeTexts } from '#core/richText/keeping/mergeTexts.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { collectVariableKeys, resolveVariableNodes } from '#lib/templates/resolveVariables.ts'
import { variables } from '#lib/templates/variables.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../../tests/ground/backend.ts'
import { templateSchema } from '../composer/templateKit.tsx'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let stranger: TestUser
let workspaceId: string

// Ben is an editor in Ann's workspace. The stranger has a workspace too, so a refusal shows that
// they are outside this one and not that they have none.
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  stranger = await backend.user('stranger')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
  await backend.workspace(stranger)
})
afterAll(() => backend.close())

/**
 * One paragraph for each line. linesOf goes the other way, so that texts can be compared as plain
 * strings.
 */
const textOf = (...lines: string[]): RichDocument => ({
  type: 'doc',
  content: lines.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] })),
})
const linesOf = (body: unknown) =>
  (body as RichDocument).content?.map(({ content }) => content?.map(({ text }) => text).join(''))

/**
 * Ann adds it, which makes her a writer of the text. The approval tests build on that.
 */
async function addTemplate(...lines: string[]) {
  const { data } = await ann.client
    .from('patternly_templates')
    .insert({
      workspace_id: workspaceId,
      title: 'Agreement',
      body_tiptap: textOf(...lines) as never,
    })
    .select('id, revision')
    .single()
    .throwOnError()
  return data
}
const stateOf = async (id: string) =>
  (
    await ann.client
      .from('patternly_templates')
      .select('revision, version, is_approved, body_tiptap')
      .eq('id', id)
      .single()
      .throwOnError()
  ).data

/**
 * Calls a server function, as a visitor without an account unless a client is given. A refusal
 * becomes a value, such as { refused: 'used' }, so that tests can compare it like any other
 * answer. The reason is in the body of the response, which the error carries as its context.
 */
async function ask(name: string, body: object, who: TestUser['client'] = backend.client()) {
  const { data, error } = await who.functions.invoke(name, { body })
  if (!error) return data
  const { code, error: reason } = await error.context.json()
  return { refused: code ?? reason }
}
/**
 * Ann makes the link, and the wish can override the defaults. The token is read from the table,
 * and read asks again on each call, so use_count is current.
 */
async function linkTo(templateId: string, wish: object) {
  const made = { template_id: templateId, workspace_id: workspaceId, collect_email: false, ...wish }
  const { id } = await ask('patternly-link', made, ann.client)
  const links = ann.client.from('patternly_public_links').select('token, use_count')
  const read = async () => (await links.eq('id', id).single().throwOnError()).data
  return { token: (await read()).token, read }
}

it('keeps what two people wrote at once', async () => {
  const { id, revision } = await addTemplate('One', 'Two')
  const save = ({ client }: TestUser, p_revision: number, ...lines: string[]) =>
    client
      .rpc('save_patternly_text', {
        p_template_id: id,
        p_revision,
        p_body: textOf(...lines) as never,
      })
      .single()
      .throwOnError()
  expect((await save(ann, revision, 'One, by Ann', 'Two')).data.is_saved).toBe(true)
  // Ben still names the revision that Ann's save has replaced. Nothing is stored, and he gets the
  // current text and its revision to merge with.
  const late = (await save(ben, revision, 'One', 'Two, by Ben')).data
  expect([late.is_saved, linesOf(late.body)]).toEqual([false, ['One, by Ann', 'Two']])
  // Takes the text both began with, then Ben's, then the stored one. Each changed a different
  // paragraph, so both changes survive.
  const merged = mergeTexts(
    templateSchema,
    textOf('One', 'Two'),
    textOf('One', 'Two, by Ben'),
    late.body as unknown as RichDocument,
  )
  await save(ben, late.revision, ...(linesOf(merged) as string[]))
  expect(linesOf((await stateOf(id)).body_tiptap)).toEqual(['One, by Ann', 'Two, by Ben'])
  // Two saves went through, so revision + 2 is the current one. The stranger is thus refused for
  // lack of rights, which is what 42501 means, and not for being late.
  await expect(save(stranger, revision + 2, 'Mine')).rejects.toMatchObject({ code: '42501' })
})

it('is approved by others than its writers, and until it says something else', async () => {
  const { id, revision } = await addTemplate('One')
  const askFor = (...people: TestUser[]) =>
    ann.client.rpc('ask_patternly_review', {
      p_template_id: id,
      p_reviewer_ids: people.map((each) => each.id),
    })
  // Gives back the message of the error, so undefined means that the decision was accepted. If no
  // pending request can be seen, the id of the template stands in, which belongs to no approval.
  const decide = async (who: TestUser, p_revision: number) => {
    const { data } = await who.client
      .from('patternly_template_approvals')
      .select('id')
      .match({ template_id: id, status: 'pending' })
    const wish = { p_table: 'patternly_template_approvals', p_id: data?.[0]?.id ?? id }
    const { error } = await who.client.rpc('decide_approval', {
      ...wish,
      p_status: 'approved',
      p_revision,
    })
    return error?.message
  }
  // Ann wrote the text and the stranger isn't in the workspace, so neither can be asked. Ben can,
  // and the request returns version 2.
  expect((await askFor(ann)).error).not.toBeNull()
  expect((await askFor(stranger)).error).not.toBeNull()
  expect((await askFor(ben)).data).toBe(2)
  // Ann can't decide on what Ben was asked, and Ben can't decide on an older revision. Only after
  // both refusals does the valid decision follow, since it would end the request.
  expect(await decide(ann, revision)).toBeDefined()
  expect(await decide(ben, revision - 1)).toBeDefined()
  expect((await stateOf(id)).is_approved).toBe(false)
  expect(await decide(ben, revision)).toBeUndefined()
  expect(await stateOf(id)).toMatchObject({ is_approved: true, version: 2 })

  const own = ann.client.from('patternly_templates')
  // Even a writer can't set the approval directly.
  expect((await own.update({ is_approved: true } as never).eq('id', id)).error).not.toBeNull()
  await ben.client
    .from('patternly_templates')
    .update({ body_tiptap: textOf('Two') as never })
    .eq('id', id)
    .throwOnError()
  expect((await stateOf(id)).is_approved).toBe(false)
  // Of two people, the first writer approves what the other one changed afterwards.
  const p_reviewer_ids = [ann.id]
  // Ben's change raised the revision by one, so Ann decides on revision + 1.
  await ben.client.rpc('ask_patternly_review', { p_template_id: id, p_reviewer_ids }).throwOnError()
  expect(await decide(ann, revision + 1)).toBeUndefined()
})

it('is no longer approved once a field says something else by itself, and no copy gets round its writers', async () => {
  const { id } = await addTemplate('Pay to {{iban}}')
  const review = (p_template_id: string, { id: reviewer }: TestUser, { client }: TestUser) =>
    client.rpc('ask_patternly_review', { p_template_id, p_reviewer_ids: [reviewer] })
  const copy = { p_source_id: id, p_workspace_id: workspaceId }
  const { data: copyId } = await ben.client.rpc('copy_patternly_template', copy).throwOnError()
  // Ben made the copy, but its text is still Ann's, so she can't review it there either.
  expect((await review(copyId, ann, ben)).error?.message).toMatch(/what they wrote/)

  await review(id, ben, ann).throwOnError()
  const asked = ben.client.from('patternly_template_approvals').select('id, revision')
  const request = (await asked.eq('template_id', id).single().throwOnError()).data
  const decision = { p_id: request.id, p_revision: request.revision, p_status: 'approved' }
  const p_table = 'patternly_template_approvals'
  await ben.client.rpc('decide_approval', { p_table, ...decision }).throwOnError()
  expect((await stateOf(id)).is_approved).toBe(true)
  // The text has {{iban}} in it, so a default value for that field changes what the template says
  // although its body stays the same. That ends the approval, and makes Ben, who added the field,
  // one of the writers.
  const field = { workspace_id: workspaceId, key: 'iban', label: 'IBAN', default_value: 'DE00' }
  await ben.client.from('patternly_variables_registry').insert(field).throwOnError()
  expect((await stateOf(id)).is_approved).toBe(false)
  expect((await review(id, ben, ann)).error?.message).toMatch(/what they wrote/)
})

it('has fields as people name them, the same ones in the form, the text and the database', async () => {
  // Three fields, with spaces, special letters and a format among them, and two things that look
  // like fields but aren't: a block tag and braces that never close. Those two have to stay in the
  // text as they are.
  const written = '{{Name des Käufers}}, {{straße}} {{ closing_date:date:long }} {{#if x}} {{open'
  const { id } = await addTemplate(written)
  const read = ann.client.from('patternly_templates').select('variables_schema').eq('id', id)
  const { variables_schema } = (await read.single().throwOnError()).data
  const keys = ['Name des Käufers', 'straße', 'closing_date']
  expect(variables_schema).toMatchObject({ keys })
  expect(collectVariableKeys(textOf(written))).toEqual(keys)
  // The value soon is no date, so the date format leaves it unchanged.
  const values = { 'Name des Käufers': 'Eva', straße: 'Am Markt 1', closing_date: 'soon' }
  const filled = resolveVariableNodes(textOf(written), variables, values)
  expect(linesOf(filled)).toEqual(['Eva, Am Markt 1 soon {{#if x}} {{open'])
  const field = { workspace_id: workspaceId, template_id: id, key: 'straße', label: 'Straße' }
  await ann.client.from('patternly_variables_registry').insert(field).throwOnError()
})

it('counts the paragraphs of standard templates through', async () => {
  const standard = ann.client.from('patternly_templates').select('title, body_tiptap')
  const { data } = await standard.eq('is_standard', true).throwOnError()
  // Collects numbers such as 3.2 from the start of each line. One is a gap if it isn't the first
  // of its section and the number before it isn't one lower: 3.3 right after 3.1 is reported, as
  // 3.2 was expected. A section that starts at 1 always passes.
  const gaps = data.flatMap(({ title, body_tiptap }) => {
    const numbers = (linesOf(body_tiptap) ?? []).flatMap(
      (line) => /^\d+\.\d+ /.exec(line ?? '') ?? [],
    )
    return numbers
      .map((number) => number.split('.').map(Number) as [number, number])
      .filter(([section, n], i, all) => n > 1 && all[i - 1]?.join() !== `${section},${n - 1}`)
      .map((number) => `${title} ${number.join('.')}`)
  })
  // Without any standard templates the list of gaps would be empty as well, so their number is
  // checked first.
  expect(data.length).toBeGreaterThan(5)
  expect(gaps).toEqual([])
})

it('gives the last use of a link to one visitor, with their document', async () => {
  const { id } = await addTemplate('Dear {{name}}')
  const { token, read } = await linkTo(id, { max_uses: 3, title: 'Letter to {{name}}' })
  // Opening the form uses nothing up. With no answer yet, the title shows the name of the field.
  expect((await ask('patternly-form', { token })).title).toBe('Letter to name')
  const fill = (name: string) => ask('patternly-form', { token, name, email: '', values: { name } })
  const letter = await fill('Eva')
  expect([letter.title, ...linesOf(letter.body)!]).toEqual(['Letter to Eva', 'Dear Eva'])
  // Eva took one of three uses, so two are left for four visitors who send at the same moment. Two
  // of them must be refused, whichever they are.
  const answers = await Promise.all(['Kim', 'Lou', 'Max', 'Noa'].map(fill))
  expect(answers.filter(({ refused }) => refused === 'used')).toHaveLength(2)
  // Whose reply got lost on the way presses again, and gets the same document.
  expect(linesOf((await fill('Eva')).body)).toEqual(['Dear Eva'])
  // Four visitors got through to a document or sent again, but Eva's second try gave her the first
  // document, so uses and documents both stay at 3.
  expect((await read()).use_count).toBe(3)
  const { count } = await ann.client
    .from('patternly_generated_documents')
    .select('id', { count: 'exact', head: true })
    .eq('template_id', id)
  expect(count).toBe(3)
  expect(await ask('patternly-form', { token })).toEqual({ refused: 'used' })
})

it('opens a link with a password to those who know it, and lets nobody try for long', async () => {
  const { id } = await addTemplate('Dear {{name}}')
  const { token } = await linkTo(id, { password: 'open sesame' })
  const enter = (password?: string) => ask('patternly-form', { token, password })
  expect(await enter()).toEqual({ refused: 'password' })
  expect(await enter('guess')).toEqual({ refused: 'wrong_password' })
  expect((await enter('open sesame')).fields).toHaveLength(1)
  const tries = []
  // The number of tries allowed isn't fixed here, only that 30 wrong ones are too many. Once
  // locked, the right password is refused as well.
  for (let i = 0; i < 30; i++) tries.push((await enter(`guess ${i}`)).refused)
  expect(tries.at(-1)).toBe('locked')
  expect(await enter('open sesame')).toEqual({ refused: 'locked' })

  const asked = ann.client.from('patternly_public_links')
  // The hash can't be read even by Ann, who made the link. The cast only gets the column past the
  // type check.
  expect((await asked.select('password_hash' as '*')).error).not.toBeNull()
  const foreign = { template_id: id, workspace_id: workspaceId }
  expect(await ask('patternly-link', foreign, stranger.client)).toHaveProperty('refused')
})

it('tells each person where they want to hear of something', async () => {
  const { id } = await addTemplate('One')
  const choose = (in_app: boolean, email: boolean) =>
    ben.client
      .from('patternly_notification_preferences')
      .upsert({ event_type: 'review_requested', in_app, email })
      .throwOnError()
  // Runs as the owner of the database, so that notices and waiting mail can be cleared and counted
  // whoever they belong to.
  const sql = async (text: string, params?: unknown[]) =>
    (await backend.context.engine.asOwner((db) => db.query(text, params))).rows
  // Clears the traces of the round before, then asks Ben and withdraws the request, so that the
  // next round can ask again. What the preferences call review_requested is stored as
  // approval_requested in the notices. A notice counts as seen if it isn't snoozed.
  const hear = async () => {
    await sql('delete from notices')
    await sql(`delete from due_work where kind = 'patternly-notice-mail'`)
    await ann.client
      .rpc('ask_patternly_review', { p_template_id: id, p_reviewer_ids: [ben.id] })
      .throwOnError()
    await ann.client
      .rpc('withdraw_approval', { p_table: 'patternly_template_approvals', p_record_id: id })
      .throwOnError()
    const [told] = await sql(`select
      count(*) filter (where snoozed_until is null)::int as seen, count(*)::int as kept,
      (select count(*)::int from due_work where kind = 'patternly-notice-mail') as mailed
      from notices where event = 'approval_requested'`)
    return told
  }
  // Without a saved choice Ben hears of it in the app and gets no mail. With mail alone the notice
  // is still kept, but snoozed. Only when both are off is there no notice at all.
  expect(await hear()).toEqual({ seen: 1, kept: 1, mailed: 0 })
  await choose(true, true)
  expect(await hear()).toEqual({ seen: 1, kept: 1, mailed: 1 })
  await choose(false, true)
  expect(await hear()).toEqual({ seen: 0, kept: 1, mailed: 1 })
  await choose(false, false)
  expect(await hear()).toEqual({ seen: 0, kept: 0, mailed: 0 })
})

it('counts a document on the day on which it was made, and on the one on which it was delivered', async () => {
  const { id } = await addTemplate('Hello')
  const wish = { templateId: id, workspaceId, title: 'Old letter', format: 'pdf', values: {} }
  const made = await ask('patternly-generate', wish, ann.client)
  const now = Date.now()
  const dayOf = (ago: number) => new Date(now - ago * 86_400_000).toISOString()
  const row = backend.service.from('patternly_generated_documents')
  // Moves the document into the past: made ten days ago, delivered yesterday. The two dates have
  // to lie in different spans for the counts to differ.
  await row
    .update({ created_at: dayOf(10), delivered_at: dayOf(1), delivery_status: 'delivered' })
    .eq('id', made.id)
    .throwOnError()
  // Both numbers are days before now, the earlier one first. From 3 to 0 covers only the delivery,
  // from 12 to 8 only the making.
  const within = async (from: number, to: number) => {
    const place = { p_workspace_id: workspaceId, p_from: dayOf(from), p_to: dayOf(to) }
    const { data } = await ann.client.rpc('patternly_insights', place).throwOnError()
    const { kpis, templates } = data as { kpis: object; templates: { template_id: string }[] }
    return { kpis, own: templates.find(({ template_id }) => template_id === id) }
  }
  expect(await within(3, 0)).toMatchObject({ own: { uses: 0, delivered: 1 } })
  expect(await within(12, 8)).toMatchObject({
    kpis: { documents: 1, delivered: 0 },
    own: { uses: 1, delivered: 0 },
  })
})

it('still tells apart what was made of templates that are gone', async () => {
  // Uses ownId and written, which are declared below. That works because it is first called after
  // both are set.
  const make = (template_title: string, template_id: string | null) =>
    backend.service
      .from('patternly_generated_documents')
      .insert({ workspace_id: ownId, template_id, template_title, title: 'Letter', ...written })
      .throwOnError()
  // A new workspace, as the documents of other tests would otherwise be counted too.
  const ownId = await backend.workspace(ann)
  const written = { body_tiptap: {}, output_format: 'pdf', created_by: ann.id }
  const dayFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
  for (const title of ['Lease', 'Lease', 'Offer']) await make(title, null)
  const { data } = await ann.client
    .rpc('patternly_insights', {
      p_workspace_id: ownId,
      p_from: dayFromNow(-1),
      p_to: dayFromNow(1),
    })
    .throwOnError()
  // Without an id, documents are grouped by the title they kept: two of Lease and one of Offer
  // make three documents from two templates.
  expect(data).toMatchObject({
    kpis: { documents: 3, templates_used: 2 },
    templates: [
      { template_id: null, template_title: 'Lease', uses: 2 },
      { template_id: null, template_title: 'Offer', uses: 1 },
    ],
  })
})

it('notes who worked on a template in their own name alone, and shows it to colleagues', async () => {
  const { id: template_id } = await addTemplate('Hello')
  // Names no user, so the database has to fill in who is signed in. Ben can't put Ann's name
  // there, and the stranger can't write at all.
  const row = { template_id, workspace_id: workspaceId, event_type: 'joined' }
  const events = ({ client }: TestUser) => client.from('patternly_session_events')
  await events(ben).insert(row).throwOnError()
  const forged = await events(ben).insert({ ...row, user_id: ann.id } as never)
  expect([forged.error?.code, (await events(stranger).insert(row)).error?.code]).toEqual([
    '42501',
    '42501',
  ])
  const seenBy = async (who: TestUser) =>
    (await events(who).select('user_id').eq('template_id', template_id)).data
  // Reading is not refused to the stranger. The rows are just left out, hence an empty list and no
  // error.
  expect([await seenBy(ann), await seenBy(stranger)]).toEqual([[{ user_id: ben.id }], []])
})
