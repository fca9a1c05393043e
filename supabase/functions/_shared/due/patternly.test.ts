/*
 * Runs lists of documents and single documents through the functions and the database, and checks
 * what is stored and who may see it. The helpers build a template, its one registered variable and
 * a list of rows; the database then makes the run, and calling the due work fills it. The tests
 * share a workspace, but each makes its own templates and runs.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows
const work = () => backend.service.functions.invoke('run-due-work')

/**
 * A variable as the editor stores it: a node of its own, with a format, unlike the braces that
 * stand within plain text.
 */
const field = (key: string, format: string | null = null): RichNode => ({
  type: 'patternly_variable',
  attrs: { key, label: key, format },
})
/**
 * Holds both ways to name a value, the braces in the text and the node, so that each test fills in
 * both.
 */
const letter = {
  type: 'doc',
  content: [
    {
      type: 'paragraph',
      content: [
        { type: 'text', text: 'Dear {{recipient_name}}, you earn ' },
        field('salary', 'currency:eur'),
        { type: 'text', text: '.' },
      ],
    },
  ],
}

/**
 * Stores the template and registers salary as a required currency. The values are spread last, so
 * a test can set further columns, such as is_personal.
 */
async function templateFor(values: object = {}) {
  const { data } = await ann.client
    .from('patternly_templates')
    .insert({ workspace_id: workspaceId, title: 'Raise', body_tiptap: letter as never, ...values })
    .select()
    .single()
    .throwOnError()
  const salary = {
    workspace_id: workspaceId,
    template_id: data.id,
    key: 'salary',
    label: 'Salary',
    variable_type: 'currency',
    validation: { required: true },
  }
  await ann.client.from('patternly_variables_registry').insert(salary).throwOnError()
  return data.id
}

/**
 * Every tenth row, from i = 9 on, lacks its salary and must fail: 10 of 100 rows, and none in a
 * list of fewer than ten.
 */
const rowsOf = (count: number) =>
  Array.from({ length: count }, (_, i) => ({
    row_data: { Name: `Person ${i}` },
    context_values: {
      recipient_name: `Person ${i}`,
      ...(i % 10 === 9 ? {} : { salary: 1000 + i }),
    },
    document_title: `Raise for Person ${i}`,
  }))

/**
 * The run carries its own notation, which is why amounts in its documents are written like
 * 1.008,00.
 */
async function start(templateId: string, count: number) {
  const { data: runId } = await ann.client
    .rpc('start_patternly_run', {
      p_template_id: templateId,
      p_workspace_id: workspaceId,
      p_run: { output_format: 'pdf', notation: { number_format: '1.234,56' } },
      p_rows: rowsOf(count),
    })
    .throwOnError()
  return runId
}

it('makes each document of a list once, though it is broken off again and again', async () => {
  const runId = await start(await templateFor(), 100)
  // The limit rises by 25 with each round: 25, 50, 75. The trigger reads the totals as they were
  // before the update, so each round keeps 25 more rows and breaks off at the next, and the last
  // call is left with the final 25.
  for (let kill = 0; kill < 3; kill += 1) {
    // After some rows the database is gone, as when the machine is switched off.
    await sql(`create or replace function public.break_off() returns trigger language plpgsql as $$ begin
      if (select succeeded_rows + failed_rows from public.patternly_bulk_runs where id = new.id) >= ${(kill + 1) * 25} then
        raise exception 'killed'; end if; return new; end $$`)
    await sql(`create trigger break_off before update of succeeded_rows on public.patternly_bulk_runs
      for each row execute function public.break_off()`)
    await work()
    await sql('drop trigger break_off on public.patternly_bulk_runs')
    // Makes the work due at once, so the next round needn't wait for the time of its next try.
    await sql(`update due_work set due_at = now() where kind = 'patternly-run'`)
  }
  await work()
  const { data: run } = await ann.client
    .from('patternly_bulk_runs')
    .select('status, total_rows, succeeded_rows, failed_rows')
    .eq('id', runId)
    .single()
    .throwOnError()
  // The totals add up to 100: no row was counted twice or lost over the four calls.
  expect(run).toEqual({ status: 'completed', total_rows: 100, succeeded_rows: 90, failed_rows: 10 })
  const documents = await sql<{ title: string; body_text: string }>(
    'select title, body_text from patternly_generated_documents where bulk_run_id = $1 order by created_at, title',
    [runId],
  )
  // Each row has its own title, so 90 different ones mean that each row with a salary got its
  // document.
  expect(new Set(documents.map(({ title }) => title)).size).toBe(90)
  // Row i = 8 earns 1000 + 8, written in the run's notation with a hard space before the sign.
  expect(documents).toContainEqual({
    title: 'Raise for Person 8',
    body_text: 'Dear Person 8, you earn 1.008,00\u00a0€.',
  })
  const failed = await ann.client
    .from('patternly_bulk_run_items')
    .select('row_index, error_message')
    .match({ bulk_run_id: runId, status: 'failed' })
    .order('row_index')
    .limit(1)
    .throwOnError()
  // The first row without a salary has i = 9 but row_index 10, as the stored index counts from 1.
  expect(failed.data).toEqual([{ row_index: 10, error_message: 'Salary is required' }])
  const notices = await ann.client.from('notices').select('title').throwOnError()
  // One notice for the whole run, not one for each failed row or each call.
  expect(notices.data).toEqual([{ title: 'Some documents could not be made' }])
})

it('ends a list that was given up, and says why', async () => {
  const runId = await start(await templateFor(), 2)
  // Puts the work into the state of one that was begun eight times and never came to an end.
  await sql(
    `update due_work set status = 'running', attempts = 8, due_at = now() where kind = 'patternly-run' and payload ->> 'run_id' = $1`,
    [runId],
  )
  await work()
  const runs = await ann.client
    .from('patternly_bulk_runs')
    .select('status, failed_rows')
    .eq('id', runId)
  // Both rows have a salary, so they fail because the work was given up, not because of their
  // values.
  expect(runs.data).toEqual([{ status: 'failed', failed_rows: 2 }])
  const items = await ann.client
    .from('patternly_bulk_run_items')
    .select('error_message')
    .eq('bulk_run_id', runId)
    .limit(1)
  expect(items.data).toEqual([{ error_message: expect.stringContaining('stopped each time') }])
})

it('shows what tells of pay to whoever made it and sees pay, and to no other editor', async () => {
  // One run comes from a template marked as personal, the other from one that isn't, so the two
  // can be compared within one workspace.
  const runId = await start(await templateFor({ is_personal: true }), 2)
  const openId = await templateFor()
  // The promise itself is kept: awaiting it again further down gives the same run id and starts no
  // second run.
  const open = start(openId, 1)
  await open
  await work()
  // Counts documents and rows with the person's own client, so the access rules of the database
  // decide what is found.
  const seen = async ({ client }: TestUser) => {
    const documents = await client
      .from('patternly_generated_documents')
      .select('title')
      .eq('bulk_run_id', runId)
      .throwOnError()
    const rows = await client
      .from('patternly_bulk_run_items')
      .select('id')
      .eq('bulk_run_id', runId)
      .throwOnError()
    return [documents.data.length, rows.data.length]
  }
  // Ann made the run and sees both documents and both rows. Ben is an editor of the same workspace
  // and finds neither.
  expect([await seen(ann), await seen(ben)]).toEqual([
    [2, 2],
    [0, 0],
  ])
  const others = async () => {
    const documents = ben.client.from('patternly_generated_documents').select('id')
    return (await documents.eq('bulk_run_id', (await open) ?? '').throwOnError()).data.length
  }
  expect(await others()).toBe(1)
  // Somebody notices late what these tell.
  await ann.client
    .from('patternly_templates')
    .update({ is_personal: true })
    .eq('id', openId)
    .throwOnError()
  // Marking the template later also hides the document that was made from it before.
  expect(await others()).toBe(0)
})

it('fills in one document, or says what is missing, and keeps it as it was', async () => {
  const templateId = await templateFor()
  const make = (values: object) =>
    ann.client.functions.invoke('patternly-generate', {
      body: {
        templateId,
        workspaceId,
        title: 'For {{recipient_name}}',
        format: 'docx',
        values,
        parties: [{ key: 'party_1', name: 'Ann' }],
      },
    })
  // The salary is required and not given, so the call is refused and its answer names the
  // variable.
  const refused = await make({ recipient_name: 'Cy' })
  expect(await refused.error.context.json()).toMatchObject({ detail: 'Salary is required.' })
  // The name itself contains braces, and a salary is given too. If filled-in text were searched
  // for braces again, the name would turn into "Cy €5.00".
  const { data } = await make({ recipient_name: 'Cy {{salary}}', salary: 5 })
  expect(data).toMatchObject({ title: 'For Cy {{salary}}', created_by: ann.id })
  // Braces that somebody typed are theirs.
  expect(data.body_text).toBe('Dear Cy {{salary}}, you earn €5.00.')
})
