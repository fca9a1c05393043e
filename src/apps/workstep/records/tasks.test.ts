/*
 * Exercises the tasks of the workstep app through signed-in clients against a running test
 * backend, so that access rules, triggers and database functions answer together. One workspace
 * and one project are opened before the first test, and the tests run in order on that shared
 * state: tasks, rules, names and roles that one test leaves behind are there for the next. Small
 * helpers add, change and read tasks, mostly as Ben the editor, while Ann reads results back.
 * States that no client could bring about, such as old timestamps, are written with SQL as the
 * owner of the database. A test that takes away a role or a time zone others need puts it back
 * itself.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { addDays, utcToday } from '#lib/day.ts'
import { nextDueDate, type RecurrenceRule } from '#lib/tasks/recurrence.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
/**
 * Ann opens the workspace, Ben is its editor and Vic its viewer, while Eve is a stranger to it.
 * Tests choose a person for that standing, so changing a role here changes what many of them
 * prove.
 */
let ann: TestUser
let ben: TestUser
let vic: TestUser
let eve: TestUser
let workspaceId: string
let project: { id: string }
let sections: { id: string; name: string }[]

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
  // Eve has a workspace of her own, so what she is refused here is refused for not belonging, and
  // she can own foreign projects, labels and tasks for the tests that mix the two.
  await backend.workspace(eve)
  project = await begin('Roof')
  // Ordered by position, so that sections[0], [1] and [2] are To Do, In Progress and Done; later
  // tests rely on these indexes.
  sections = (
    await ann.client
      .from('workstep_sections')
      .select()
      .eq('project_id', project.id)
      .order('position')
  ).data!
})
afterAll(() => backend.close())

/**
 * The second argument is spread beside the named parameters of the call, so it can add p_sections
 * and p_tasks but does not reach into p_project. Errors are thrown, because a project that failed
 * to begin would otherwise show up only as a puzzling failure further on.
 */
const begin = async (name: string, more: object = {}) => {
  const { data, error } = await ben.client.rpc('workstep_begin_project', {
    p_workspace_id: workspaceId,
    p_project: { name },
    ...more,
  })
  if (error) throw error
  return data as unknown as { id: string; icon: string; color: string; description: null }
}
/**
 * Each call starts a new query, as Ben unless somebody else is named.
 */
const tasks = (person = ben) => person.client.from('workstep_tasks')
/**
 * The extra fields come last and so win over the shared project, which is how tests put a task
 * elsewhere. The row returned is the one stored, after the database has had its say: a section or
 * an assignee that was sent may come back as null.
 */
async function addTask(title: string, more: object = {}) {
  const row = { project_id: project.id, title, ...more }
  const { data, error } = await tasks()
    .insert(row as never)
    .select()
    .single()
  if (error) throw error
  return data
}
/**
 * Read as Ann, so that the check still works while Ben's role is changed or his access is what is
 * being tested.
 */
const taskOf = async (id: string) => (await tasks(ann).select().eq('id', id).single()).data!
/**
 * An update that matches no row is not an error, so this throws for refusals only. Reading the
 * task again afterwards returns what triggers made of the change, not merely the fields that were
 * sent.
 */
const change = async (id: string, fields: object) => {
  const { error } = await tasks()
    .update(fields as never)
    .eq('id', id)
  if (error) throw error
  return taskOf(id)
}
/**
 * Sends edits keyed by task id in one call, with extras such as added, along or is_undo beside
 * them. Each call draws a new change id and therefore counts as a new change; a test of repeated
 * sending has to build its own arguments. The response is returned and not thrown, so callers that
 * care must look at its error.
 */
const commit = (changed: object, more: object = {}, person = ben) =>
  person.client.rpc('workstep_change_tasks', {
    p_project_id: project.id,
    p_change_id: crypto.randomUUID(),
    p_change: { changed, ...more } as never,
    p_author: person.id,
  })
/**
 * Tests of automation rules call this before they look at the results, since the rules do their
 * part in this run and not in the call that set them off.
 */
const runWork = async () =>
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
/**
 * Runs as the owner of the database, for rows and times that clients may not write themselves.
 */
const sql = async (text: string, params: unknown[] = []) =>
  (await backend.context.engine.asOwner((db) => db.query<Record<string, never>>(text, params))).rows

it('begins a project whole, from nothing or from a template', async () => {
  expect(project).toMatchObject({ icon: '📋', color: '#d946ef', description: null })
  expect(sections.map(({ name }) => name)).toEqual(['To Do', 'In Progress', 'Done'])
  // Here the sections and a first task are sent along, and the task names its section by title, as
  // ids don't exist yet.
  const launch = await begin('Launch', {
    p_sections: ['Plan', 'Ship'],
    p_tasks: [{ title: 'Write it down', section: 'Ship', priority: 'high' }],
  })
  const { data } = await tasks()
    .select('title, priority, workstep_projects (name)')
    .eq('project_id', launch.id)
  expect(data).toMatchObject([{ title: 'Write it down', priority: 'high' }])
})

// Every attempt is made by all four people, and the names of those who got through are gathered
// into one table, so that a change in access shows as a changed word in it.
it('lets viewers read and strangers nothing, whichever way they try', async () => {
  const task = await addTask('Guarded')
  const { data: hook } = await ann.client
    .from('workstep_webhooks')
    .insert({ workspace_id: workspaceId, name: 'In', direction: 'incoming' })
    .select('id')
    .single()
  // Ann sends Ben's id as the writer; the stored comment must carry hers all the same.
  const { data: comment } = await ann.client
    .from('workstep_comments')
    .insert({ task_id: task.id, content: 'Mine', user_id: ben.id } as never)
    .select()
    .single()
  expect(comment?.user_id).toBe(ann.id)
  const hers = { id: comment!.id }
  const attempts: Record<string, (person: TestUser) => PromiseLike<unknown>> = {
    read: ({ client }) => client.from('workstep_tasks').select('id').eq('id', task.id),
    move: (person) => commit({ [task.id]: { position: 5 } }, {}, person),
    // Asking for the id back tells a change from a miss: an update or delete that reached no row
    // has no error either, but returns an empty list.
    update: ({ client }) =>
      client.from('workstep_tasks').update({ title: 'Guarded' }).eq('id', task.id).select('id'),
    add: ({ client }) =>
      client.from('workstep_tasks').insert({ project_id: project.id, title: 'Put in' } as never),
    // An upsert of the whole row could slip past rules that look at plain inserts or plain
    // updates, so it is tried separately.
    merge: ({ client }) => client.from('workstep_tasks').upsert({ ...task, title: 'Guarded' }),
    delete: ({ client }) => client.from('workstep_tasks').delete().eq('id', task.id).select('id'),
    hook: ({ client }) => client.from('workstep_webhooks').select('id').eq('id', hook!.id),
    words: ({ client }) =>
      client.from('workstep_comments').update({ content: 'Theirs' }).match(hers).select('id'),
    silence: ({ client }) => client.from('workstep_comments').delete().match(hers).select('id'),
    react: ({ client }) => client.rpc('workstep_react', { p_comment_id: hers.id, p_emoji: '👍' }),
    history: ({ client }) =>
      client.from('history').insert({ record_id: task.id, event: 'task_updated' } as never),
    hours: ({ client }) =>
      client
        .from('workstep_time_entries')
        .insert({ task_id: task.id, duration_minutes: 5, user_id: ben.id } as never),
  }
  const may: Record<string, string> = {}
  for (const [name, attempt] of Object.entries(attempts)) {
    const who: string[] = []
    for (const [key, person] of Object.entries({ ben, vic, eve, ann })) {
      // The comment is Ann's own. Were it deleted here, the attempt to react to it, which comes
      // later, would have nothing left to react to.
      if (name === 'silence' && key === 'ann') continue
      const { data, error } = (await attempt(person)) as { data: unknown; error: unknown }
      // Plain inserts and some calls return no list, so for them the absence of an error is
      // enough; a list must hold at least one row.
      if (!error && (!Array.isArray(data) || data.length > 0)) who.push(key)
    }
    may[name] = who.join(' ')
  }
  // Names stand in the order of the loop: ben, vic, eve, ann. An empty string means that nobody
  // who tried got through.
  expect(may).toEqual({
    read: 'ben vic ann',
    move: 'ben ann',
    update: 'ben ann',
    add: 'ben ann',
    merge: 'ben ann',
    delete: '',
    hook: 'ann',
    words: 'ann',
    silence: '',
    react: 'ben ann',
    history: '',
    // Hours in one's own name only.
    hours: 'ben',
  })
})

it('keeps a task in its project, and what hangs on it in its workspace', async () => {
  const own = await eve.client.from('workspaces').select('id').single()
  const { data: other } = await eve.client.rpc('workstep_begin_project', {
    p_workspace_id: own.data!.id,
    p_project: { name: 'Elsewhere' },
  })
  const theirs = (other as unknown as { id: string }).id
  // The row names Ben's own workspace but a project of Eve's, so checking the workspace alone
  // would let it in. 42501 is PostgreSQL's code for insufficient privilege.
  const put = await tasks().insert({ project_id: theirs, workspace_id: workspaceId, title: 'A' })
  expect(put.error?.code).toBe('42501')
  const task = await addTask('Stays')
  const moved = await tasks().update({ project_id: theirs }).eq('id', task.id)
  expect(moved.error?.code).toBe('42501')
  // Ben may edit this task, so the refusal is about the assignee, who is no member of its
  // workspace.
  const given = await tasks().update({ assignee_id: eve.id }).eq('id', task.id)
  expect(given.error?.message).toMatch('workspace')
  const { data: secret } = await eve.client
    .from('workstep_labels')
    .insert({ workspace_id: own.data!.id, name: 'Secret', color: '#10b981' })
    .select()
    .single()
  // Task and workspace are Ben's, and the label alone is foreign. PostgREST turns a code of the
  // form PTnnn into the HTTP status nnn, so the answer is a 404, as if the label did not exist.
  const label = { task_id: task.id, label_id: secret!.id, workspace_id: workspaceId }
  const labelled = await ben.client.from('workstep_task_labels').insert(label)
  expect(labelled.error?.code).toBe('PT404')
  // Hours whose task is gone hang on nobody else's.
  const [hours] = await sql(
    `insert into public.workstep_time_entries (task_id, user_id, workspace_id, duration_minutes) values ($1, $2, $3, 60) returning id`,
    [task.id, ben.id, workspaceId],
  )
  // Leaves an entry of Ben's that belongs to no task, which the update below then tries to hang on
  // a task of Eve's.
  await sql('update public.workstep_time_entries set task_id = null where id = $1', [hours!.id])
  const { data: foreign } = await tasks(eve)
    .insert({ project_id: theirs, title: 'B' } as never)
    .select()
    .single()
  const hung = await ben.client
    .from('workstep_time_entries')
    .update({ task_id: foreign!.id })
    .eq('user_id', ben.id)
    .is('task_id', null)
  expect(hung.error?.code).toBe('42501')
})

it('takes nothing that colleagues could no longer see, read or undo', async () => {
  const [task, parent] = [await addTask('Mine'), await addTask('Parent')]
  await addTask('Part', { parent_task_id: parent.id })
  // Each of these would be refused for its own reason: a changed id, dates beyond use, weekdays
  // given as a word instead of a list, an interval of a billion days, and 200,000 characters in
  // one field.
  const refused: object[] = [
    { id: crypto.randomUUID() },
    { due_date: 'infinity' },
    { due_date: '9999-01-01' },
    { is_recurring: true, recurrence_rule: { frequency: 'weekly', days_of_week: 'Monday' } },
    { is_recurring: true, recurrence_rule: { frequency: 'daily', interval: 1e9 } },
    { field_values: { a: 'x'.repeat(200_000) } },
  ]
  // One at a time, so that each must be refused by itself and none can hide behind another.
  for (const fields of refused) await expect(change(task.id, fields)).rejects.toBeTruthy()
  // Parent already has a subtask, so putting it under another task would make a chain of three
  // levels.
  await expect(change(parent.id, { parent_task_id: task.id })).rejects.toBeTruthy()
  // It can be brought back for a day, whatever day its writer names.
  const { deleted_at } = await change(task.id, { deleted_at: '2001-01-01' })
  // Timestamps in ISO form sort as text, so comparing with '2020' shows that the 2001 date was not
  // kept.
  expect(deleted_at! > '2020').toBe(true)

  const section = await ben.client
    .from('workstep_sections')
    .insert({ project_id: project.id, name: 'Far', position: 9e14 } as never)
    .select()
    .single()
  const far = { section_id: section.data!.id, position: 9e14 }
  // Both start at the same very large position. The first is then sent to 1e15 with the second
  // named as the one above it, and what counts is that it ends up truly below, with numbers still
  // far enough apart to tell them in order.
  const [first, second] = [await addTask('Far', far), await addTask('Farther', far)]
  await commit(
    { [first.id]: { position: 1e15 } },
    { along: { places: { [first.id]: { above: second.id, n: 0 } } } },
  )
  expect((await taskOf(first.id)).position).toBeGreaterThan((await taskOf(second.id)).position)
})

it('lets the tasks of somebody who was removed go on, without them', async () => {
  const gus = await backend.user('gus')
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: workspaceId, user_id: gus.id, role: 'editor' })
  // Gus shares a view and starts a timer before he is removed, so that the test sees what becomes
  // of both.
  const view = { project_id: project.id, name: 'Mine, for all', is_shared: true }
  await gus.client.from('workstep_views').insert(view as never)
  const task = await addTask('Weekly report', {
    assignee_id: gus.id,
    due_date: '2090-01-02',
    is_recurring: true,
    recurrence_rule: { frequency: 'weekly' },
  })
  await gus.client.rpc('workstep_start_timer', { p_task_id: task.id })
  await ann.client.from('workspace_members').delete().eq('user_id', gus.id)
  const dropView = async ({ client }: TestUser) =>
    (await client.from('workstep_views').delete().eq('name', view.name).select('name')).data
  // The order matters: Ben tries first and deletes nothing, then Ann does, which also proves that
  // the view was still there when Ben tried.
  expect([await dropView(ben), await dropView(ann)]).toEqual([[], [{ name: view.name }]])
  // Gus claims 1000 minutes after leaving. The call finds no timer, gives neither a result nor an
  // error, and adds nothing to the task.
  const stopped = await gus.client.rpc('workstep_stop_timer', {
    p_day: utcToday(),
    p_minutes: 1000,
  })
  expect([stopped.data, stopped.error]).toEqual([null, null])
  // Its minute was written down as they left.
  expect(Number((await taskOf(task.id)).actual_hours)).toBe(0.02)
  await change(task.id, { is_completed: true })
  const { data } = await tasks().select('assignee_id').match({ title: task.title, status: 'todo' })
  expect(data).toEqual([{ assignee_id: null }])
})

it('answers large questions soon', async () => {
  // Two million days would be about 285,000 weeks; the report stops at 520, so the size of the
  // answer does not follow the number asked for.
  const report = await vic.client.rpc('workstep_report', {
    p_workspace_id: workspaceId,
    p_project_id: project.id,
    p_days: 2_000_000,
    p_today: '2027-01-04',
  })
  expect((report.data as unknown as { weeks: unknown[] }).weeks).toHaveLength(520)
  const huge = await ben.client.rpc('workstep_begin_project', {
    p_workspace_id: workspaceId,
    p_project: { name: 'Huge' },
    p_sections: Array(201).fill('A'),
  })
  // One section too many for a single project is answered as a 422 and not worked through.
  expect(huge.error?.code).toBe('PT422')
})

it('knows one kind of done, whether the circle, the status or the section says it', async () => {
  const [todo, done] = [sections[0]!, sections[2]!]
  const task = await addTask('Paint', { section_id: todo.id })
  // Returns status, circle and whether there is a finishing time together, because the three must
  // agree after every change. The moment itself differs from run to run, so only its presence is
  // compared.
  const states = async (fields: object) => {
    const { status, is_completed, completed_at } = await change(task.id, fields)
    return [status, is_completed, completed_at !== null]
  }
  const finished = ['done', true, true]
  expect(await states({ is_completed: true })).toEqual(finished)
  // Choosing an open status also clears the circle and the finishing time, though neither was
  // sent.
  expect(await states({ status: 'blocked' })).toEqual(['blocked', false, false])
  expect(await states({ section_id: done.id })).toEqual(finished)
  // As it stood before.
  expect(await states({ is_completed: false })).toEqual(['blocked', false, false])
})

it('keeps the day on which something was finished, whoever reopens it by mistake', async () => {
  // A section can carry the status done under any name. The task below is put into it without a
  // status and must arrive finished, which shows that the name is not what decides.
  const [review] = await sql(
    "insert into public.workstep_sections (project_id, name, position, status) values ($1, 'Resolved', 9, 'done') returning id",
    [project.id],
  )
  const task = await addTask('Old', { section_id: review!.id })
  expect(task.status).toBe('done')
  const november = '2026-11-05T12:00:00+00:00'
  const daysAgo = (fields: string) =>
    sql(`update public.workstep_tasks set ${fields} where id = $1`, [task.id])
  // Behind the functions' back, as time would have it.
  await sql('alter table public.workstep_tasks disable trigger complete')
  await daysAgo(`completed_at = '${november}'`)
  await sql('alter table public.workstep_tasks enable trigger complete')
  await change(task.id, { is_completed: false })
  // Finished, reopened and finished again within moments: the November day must return instead of
  // the time of this run.
  expect((await change(task.id, { is_completed: true })).completed_at).toBe(november)

  await change(task.id, { is_completed: false })
  await sql('alter table public.workstep_tasks disable trigger complete')
  // The || replaces this one key and keeps the rest of returns_to, so the November day remembered
  // there survives while the reopening looks two days old.
  await daysAgo(
    `returns_to = returns_to || jsonb_build_object('reopened_at', now() - interval '2 days')`,
  )
  await sql('alter table public.workstep_tasks enable trigger complete')
  const done = { [task.id]: { status: 'done', is_completed: true } }
  // After that long, it is an undo that finishes the task again, and it too must bring back the
  // old day.
  await commit(done, { is_undo: true })
  expect((await taskOf(task.id)).completed_at).toBe(november)
})

it('takes finished tasks of a file with their day, or without one', async () => {
  const row = { title: 'Brought', status: 'done', is_completed: true }
  // One row knows its day and the other does not. The missing one must stay null and not be filled
  // with the day of the import.
  const added = [
    { ...row, id: crypto.randomUUID(), completed_at: '2026-11-05T12:00:00+00:00' },
    { ...row, id: crypto.randomUUID(), completed_at: null },
  ]
  const { error } = await commit({}, { added, along: { is_import: true } })
  expect(error).toBeNull()
  // PostgreSQL sorts nulls last in ascending order, so the dated row comes first.
  const { data } = await tasks().select('completed_at').eq('title', 'Brought').order('completed_at')
  expect(data).toEqual([{ completed_at: '2026-11-05T12:00:00+00:00' }, { completed_at: null }])
  const report = async (p_days?: number) =>
    (
      await ben.client.rpc('workstep_report', {
        p_workspace_id: workspaceId,
        p_project_id: project.id,
        p_days: (p_days ?? null) as number,
        p_today: utcToday(),
      })
    ).data as { completed: number }
  // Both brought tasks belong in a report without a limit and not in one of the last seven days.
  // It says at least two because earlier tests leave old finished work in the same project.
  expect((await report()).completed - (await report(7)).completed).toBeGreaterThanOrEqual(2)
})

it('remembers what a sprint did not finish, and lets go of sections that are gone', async () => {
  const sprint = { project_id: project.id, name: 'First' }
  const sprints = () => ben.client.from('workstep_sprints')
  const { data } = await sprints()
    .insert(sprint as never)
    .select()
    .single()
  const sprint_id = data!.id
  await addTask('Made', { sprint_id, is_completed: true })
  // The section id is made up. The task is taken all the same, only without a section, so a stale
  // page does not lose what somebody wrote.
  const left = await addTask('Left', { sprint_id, section_id: crypto.randomUUID() })
  expect(left.section_id).toBeNull()
  await sprints().update({ status: 'completed' }).eq('id', sprint_id)
  // Left is taken out of the sprint after it ended. The summary must still count two tasks and
  // name this one, so it has to be a record made at the end and not a fresh look at the tasks.
  await change(left.id, { sprint_id: null })
  const ended = await sprints().select('ended_with').eq('id', sprint_id).single()
  expect(ended.data?.ended_with).toEqual({
    ...{ total: 2, completed: 1 },
    left: [{ id: left.id, title: 'Left' }],
  })
})

it('ends with one order, nothing lost or doubled, when many drop into the same gap', async () => {
  // No earlier test puts anything into this section; the count of 72 below depends on it.
  const busy = sections[1]!
  const [top, bottom] = [
    await addTask('Top', { section_id: busy.id, position: 1000 }),
    await addTask('Bottom', { section_id: busy.id, position: 1000 }),
  ]
  // Both have position 1000, so their ids decide which comes first, and sorting the ids here gives
  // the same order as the database.
  const [above, below] = [top.id, bottom.id].sort() as [string, string]
  const moved = await Promise.all(
    Array.from({ length: 70 }, (_, i) => addTask(`Moved ${i}`, { position: i })),
  )
  // They all saw the same two neighbours, between which there is no number left.
  const answers = await Promise.all(
    moved.map(({ id }) =>
      commit(
        { [id]: { section_id: busy.id, position: 1000 } },
        { along: { places: { [id]: { above, below, n: 0 } } } },
      ),
    ),
  )
  expect(answers.filter(({ error }) => error)).toEqual([])
  const { data } = await tasks().select('id, position').eq('section_id', busy.id).order('position')
  // Two neighbours and 70 moved tasks make 72. As many different positions mean that no two share
  // a place, and the last check that nobody landed outside the gap.
  expect(data).toHaveLength(72)
  expect(new Set(data!.map(({ position }) => position)).size).toBe(72)
  expect([data![0]!.id, data!.at(-1)!.id]).toEqual([above, below])
})

it('stores a change once, and writes labels and fields beside those of others', async () => {
  const task = await addTask('Shared')
  const label = async (name: string) =>
    (
      await ben.client
        .from('workstep_labels')
        .insert({ workspace_id: workspaceId, name, color: '#10b981' })
        .select()
        .single()
    ).data!.id
  const [red, blue] = [await label('Red'), await label('Blue')]
  // A key such as label.<id> or field.<name> touches that one entry alone, so Ann's change right
  // after adds to Ben's and doesn't replace the whole list or object.
  await commit({ [task.id]: { [`label.${red}`]: true, 'field.a': 1 } })
  await commit({ [task.id]: { [`label.${blue}`]: true, 'field.b': 2 } }, {}, ann)
  expect(await taskOf(task.id)).toMatchObject({ field_values: { a: 1, b: 2 } })
  // Labels have no promised order, so both sides are sorted before they are compared.
  expect((await taskOf(task.id)).label_ids.toSorted()).toEqual([red, blue].sort())
  await ben.client.from('workstep_labels').delete().eq('id', red)
  expect((await taskOf(task.id)).label_ids).toEqual([blue])

  // The same change id is sent twice, as a page would after a lost answer, with another change in
  // between. First 'a' is removed, then set to 3. Were the repeat carried out, 'a' would be gone
  // again; it has to end as 3.
  const again = {
    p_project_id: project.id,
    p_change_id: crypto.randomUUID(),
    p_change: { changed: { [task.id]: { 'field.a': null } } } as never,
    p_author: ben.id,
  }
  await ben.client.rpc('workstep_change_tasks', again)
  await commit({ [task.id]: { 'field.a': 3 } })
  await ben.client.rpc('workstep_change_tasks', again)
  expect((await taskOf(task.id)).field_values).toEqual({ a: 3, b: 2 })
})

it('tells those who are named in a comment, and nobody whose name only begins like that', async () => {
  const task = await addTask('Talk')
  const nameAnn = (display_name: string) =>
    backend.service.from('profiles').update({ display_name }).eq('user_id', ann.id)
  const told: boolean[] = []
  // Upper and lower case don't matter, and brackets in a name are plain characters. A letter after
  // Ann or a digit after Desk 1 makes it another name, whereas Chinese is written without spaces,
  // so the words directly after 李雷 must not hide the mention.
  for (const [name, content] of [
    ['Ann (CEO)', 'Ask @ann (ceo)!'],
    ['Ann', 'Ask @Anna'],
    ['Desk 1', 'Ask @Desk 12'],
    ['李雷', '@李雷你好'],
  ] as const) {
    await nameAnn(name)
    await ben.client.from('workstep_comments').insert({ task_id: task.id, content } as never)
    const { data } = await ann.client.from('notices').select().match({ message: content })
    // Every comment has its own text, so a notice with that message can only come from this round;
    // no notice at all counts as false.
    told.push(data?.[0]?.event === 'mention')
  }
  expect(told).toEqual([true, false, false, true])
})

it('tells people once of everything that a change means for them', async () => {
  const all = await Promise.all(['One', 'Two', 'Three'].map((title) => addTask(title)))
  const ids = all.map(({ id }) => id)
  const { id: apart } = await addTask('Apart')
  // Ann watches the first three but not Apart, which is why her notice speaks of three although
  // four are finished.
  await ann.client
    .from('workstep_task_watchers')
    .insert(ids.map((task_id) => ({ task_id, user_id: ann.id })) as never)
  const give = (to: string[], fields: object) =>
    commit(Object.fromEntries(to.map((id) => [id, fields])))
  await give(ids, { assignee_id: vic.id })
  // They are his already.
  await give([...ids, apart], { assignee_id: vic.id, status: 'done', is_completed: true })
  const told = async ({ client }: TestUser, event: string) =>
    (
      await client
        .from('notices')
        .select('title, message, place')
        .match({ event })
        .like('place', `project/${project.id}%`)
        .order('title')
    ).data
  const place = `project/${project.id}`
  // Several tasks at once give one notice that leads to the project, and a single task one that
  // leads to the task itself. Sorted by title, the digit comes before the letter.
  expect(await told(vic, 'assigned')).toEqual([
    { title: '3 tasks are yours now', message: expect.stringContaining('Two'), place },
    { title: 'A task is yours now', message: 'Apart', place: `${place}?task=${apart}` },
  ])
  expect(await told(ann, 'watched')).toMatchObject([{ title: '3 tasks that you watch are done' }])
})

it('notes each change of a task once, under the names of its day, and keeps that of deleted ones', async () => {
  const { id } = await addTask('Tiles')
  // Moving into In Progress sets the status as well, so this one update has to leave three
  // entries: the section, the status and the assignee.
  await change(id, { section_id: sections[1]!.id, assignee_id: ann.id })
  await change(id, { description: 'Red' })
  // Two edits of the description in a row are expected as a single entry, and its details are
  // empty: history says that the text changed, not what it said.
  await change(id, { description: 'Red ones' })
  // Renamed after the move, so the entry must still say In Progress. The new name stays in the
  // database for the tests that follow.
  await ben.client.from('workstep_sections').update({ name: 'Now' }).eq('id', sections[1]!.id)
  await change(id, { deleted_at: new Date().toISOString() })
  // Now the row itself goes, not just its deleted_at mark, and the history must still be readable
  // afterwards.
  await backend.service.from('workstep_tasks').delete().eq('id', id).throwOnError()
  const { data } = await vic.client.from('history').select().eq('record_id', id).order('id')
  const name = expect.any(String)
  // Sorting turns each pair into text, where details all read alike, so the events decide. The two
  // task_updated entries are equal in that order and keep the one they had by id: section first,
  // then description.
  expect(data?.map(({ event, details }) => [event, details]).sort()).toEqual([
    ['assignee_changed', { changes: { assignee_id: { from: null, to: name } } }],
    ['status_changed', { changes: { status: { from: 'todo', to: 'in_progress' } } }],
    ['task_created', {}],
    ['task_deleted', {}],
    ['task_updated', { changes: { section_id: { from: null, to: 'In Progress' } } }],
    ['task_updated', { changes: { description: {} } }],
  ])
})

it('gives tasks to nobody who can’t see them, and tells them nothing', async () => {
  const gil = await backend.user('gil')
  const members = backend.service.from('workspace_members')
  await members.insert({ workspace_id: workspaceId, user_id: gil.id, role: 'editor' })
  await backend.service.from('profiles').update({ display_name: 'Gil' }).eq('user_id', gil.id)
  const task = await addTask('Confidential', { assignee_id: gil.id })
  // Each call writes another comment that names Gil before it reads, so the second call also tests
  // whether a guest is still told.
  const notices = async () => {
    await ben.client
      .from('workstep_comments')
      .insert({ task_id: task.id, content: 'Ask @Gil' } as never)
    return (await gil.client.from('notices').select('event').order('event')).data
  }
  expect(await notices()).toEqual([{ event: 'assigned' }, { event: 'mention' }])
  // As shareholders are, who come for their shares alone.
  await members.update({ role: 'guest' }).eq('user_id', gil.id)
  // Besides getting nothing new, Gil can no longer read the two notices he already had, since
  // those speak of the task too.
  expect(await notices()).toEqual([])
  const other = await addTask('Also confidential', { assignee_id: gil.id })
  // A new task is kept without its assignee, while the update below, which asks for nothing else,
  // is refused.
  expect(other.assignee_id).toBeNull()
  await expect(change(other.id, { assignee_id: gil.id })).rejects.toMatchObject({ code: 'PT422' })
  const { count } = await backend.service
    .from('notices')
    .select('*', { count: 'exact', head: true })
    .eq('user_id', gil.id)
  // Counted past Gil's own access: the two early notices are still stored and no third was
  // written, so the empty list above isn't merely hiding new ones.
  expect(count).toBe(2)
})

it('lets no circle of dependencies close, also when both ends are added at once', async () => {
  const [a, b, c] = await Promise.all(['A', 'B', 'C'].map((title) => addTask(title)))
  // Gives the message of the refusal, or undefined when the dependency was stored.
  const wait = async (task: { id: string }, blocker: { id: string }) =>
    (
      await ben.client.rpc('workstep_add_dependency', {
        p_task_id: task.id,
        p_depends_on_task_id: blocker.id,
      })
    ).error?.message
  expect(await wait(a!, a!)).toBe('A task cannot depend on itself')
  expect(await wait(a!, b!)).toBeUndefined()
  expect(await wait(a!, b!)).toBe('Dependency already exists')
  // A already waits for B. B waiting for C, or C waiting for A, is fine alone, but both together
  // close the circle A, B, C, A. Sent at once, neither may overlook the other, so exactly one is
  // refused, whichever it is.
  const both = await Promise.all([wait(b!, c!), wait(c!, a!)])
  expect(both.filter((message) => message === 'Circular dependency detected')).toHaveLength(1)
})

it('finds the same next day of a rule as the page shows', async () => {
  const today = '2027-03-10'
  // Chosen for the places where two implementations drift apart: days long past, intervals counted
  // from an old date, several weekdays with Sunday as 0, month ends such as 31 January, and a rule
  // that ends today.
  const rules: [RecurrenceRule, string][] = [
    [{ frequency: 'daily' }, today],
    [{ frequency: 'weekly', interval: 3 }, '2027-02-08'],
    [{ frequency: 'weekly', interval: 2, days_of_week: [1, 4, 0] }, '2027-03-07'],
    [{ frequency: 'monthly' }, '2027-01-31'],
    [{ frequency: 'quarterly' }, '2026-11-30'],
    [{ frequency: 'custom', interval: 5 }, '2027-03-12'],
    [{ frequency: 'daily', interval: 3 }, '1999-12-31'],
    [{ frequency: 'weekly', interval: 2, days_of_week: [1, 4] }, '1999-12-31'],
    [{ frequency: 'daily', end_date: today }, today],
  ]
  for (const [rule, due_date] of rules) {
    // The day is fetched as text, so that both sides are compared as plain days with no time zone
    // in between.
    const [found] = await sql(`select app.workstep_next_date($1, $2, $3)::text as day`, [
      rule,
      due_date,
      today,
    ])
    const next = nextDueDate({ due_date, recurrence_rule: rule }, today) ?? null
    // The rule stands on both sides only so that a failure shows which one it was.
    expect([rule, found]).toEqual([rule, { day: next }])
  }
})

it('makes one next task of a repeating one, however often it is finished', async () => {
  const task = await addTask('Again', {
    due_date: '2090-01-02',
    is_recurring: true,
    recurrence_rule: { frequency: 'weekly' },
  })
  // The step is due a day before its task and is already finished. Its copy must keep that
  // distance, 2090-01-08 for a task due on 2090-01-09, and start open.
  await addTask('Step', { parent_task_id: task.id, is_completed: true, due_date: '2090-01-01' })
  // Leaves out the first task and deleted ones, so it returns just the successors that still
  // count.
  const next = async () =>
    (
      await tasks()
        .select('id, due_date, status, is_recurring')
        .eq('title', 'Again')
        .neq('id', task.id)
        .is('deleted_at', null)
    ).data!
  await change(task.id, { is_completed: true })
  // Reopened, it has its rule again, and the next one is gone.
  expect(await change(task.id, { is_completed: false })).toMatchObject({
    is_recurring: true,
    recurrence_rule: { frequency: 'weekly' },
  })
  expect(await next()).toEqual([])
  await change(task.id, { is_completed: true })
  // Finished twice, with a reopening between, the task must still have one successor; a second
  // would end up in others.
  const [made, ...others] = await next()
  expect(others).toEqual([])
  expect(made).toMatchObject({ due_date: '2090-01-09', status: 'todo', is_recurring: true })
  const steps = await tasks().select('status, due_date').eq('parent_task_id', made!.id)
  expect(steps.data).toEqual([{ status: 'todo', due_date: '2090-01-08' }])
  // Somebody works on the next one already.
  await change(made!.id, { priority: 'high' })
  // The next task has been worked on, so it stays and keeps the rule. If the reopened one got its
  // rule back too, both would carry on the same series and every later day would come twice.
  expect((await change(task.id, { is_completed: false })).is_recurring).toBe(false)
  expect(await next()).toHaveLength(1)
})

it('goes on with the repeating task of somebody who has left', async () => {
  const due_date = '2090-03-01'
  const { id } = await addTask('Left behind', {
    assignee_id: vic.id,
    due_date,
    is_recurring: true,
    recurrence_rule: { frequency: 'daily' },
  })
  const member = backend.service.from('workspace_members')
  // The deleted row is kept, because Vic has to be put back at the end: later tests ask for
  // reports and searches as Vic.
  const [seat] = (await member.delete().eq('user_id', vic.id).select()).data!
  await change(id, { status: 'done' })
  const { data } = await tasks()
    .select('due_date, assignee_id')
    .eq('title', 'Left behind')
    .neq('id', id)
  expect(data).toEqual([{ due_date: addDays(due_date, 1), assignee_id: null }])
  await backend.service.from('workspace_members').insert(seat!)
})

it('skips no day of a task that is finished late in the evening, west of UTC', async () => {
  // Yesterday by UTC is still today for somebody west of it in the evening.
  const here = addDays(utcToday(), -1)
  const task = await addTask('Daily', {
    due_date: here,
    is_recurring: true,
    recurrence_rule: { frequency: 'daily' },
  })
  const done = { [task.id]: { status: 'done', is_completed: true } }
  // The writer's own day goes along with the change. Say it is the 10th here and the 11th by UTC:
  // the task due on the 10th must next be due on the 11th. Looking for a day after the 11th would
  // give the 12th and skip one.
  expect((await commit(done, { along: { today: here } })).error).toBeNull()
  const { data } = await tasks().select('due_date').eq('title', 'Daily').neq('id', task.id)
  expect(data).toEqual([{ due_date: addDays(here, 1) }])
})

it('runs rules while nobody is there, in the rule’s name, and lets them come to rest', async () => {
  // The rules are Ben's and are never removed, so each stays in force in the shared project for
  // the rest of the tests.
  const rule = (name: string, trigger: [string, object], action: [string, object]) =>
    ben.client.from('workstep_automations').insert({
      project_id: project.id,
      name,
      trigger_type: trigger[0],
      trigger_config: trigger[1],
      action_type: action[0],
      action_config: action[1],
    } as never)
  await rule(
    'Parent',
    ['task_completed', { subtask_only: true }],
    ['mark_complete', { target: 'parent' }],
  )
  await rule(
    'Alert',
    ['priority_changed', { to: ['urgent'] }],
    ['add_comment', { content: 'Look!' }],
  )
  // Ping and Pong undo each other's work and would go round forever if nothing stopped them.
  await rule('Ping', ['status_changed', { to: 'in_review' }], ['set_status', { status: 'blocked' }])
  await rule('Pong', ['status_changed', { to: 'blocked' }], ['set_status', { status: 'in_review' }])
  const parent = await addTask('Whole')
  const [first, second] = [
    await addTask('One', { parent_task_id: parent.id }),
    await addTask('Two', { parent_task_id: parent.id }),
  ]
  await change(first.id, { is_completed: true })
  await runWork()
  // One of two subtasks is finished, which is not enough to finish the parent.
  expect((await taskOf(parent.id)).status).toBe('todo')
  await change(second.id, { is_completed: true })
  await change(parent.id, { priority: 'urgent' })
  const restless = await addTask('Restless')
  await change(restless.id, { status: 'in_review' })
  await runWork()
  expect((await taskOf(parent.id)).status).toBe('done')
  const said = await ann.client
    .from('workstep_comments')
    .select('rule_name, user_id, content')
    .eq('task_id', parent.id)
  // The comment carries the rule's name and no person, so nobody seems to have said it.
  expect(said.data).toEqual([{ rule_name: 'Alert', user_id: null, content: 'Look!' }])
  const runs = await ann.client
    .from('workstep_automation_logs')
    .select('status')
    .eq('task_id', restless.id)
  // In review sets off Ping, which blocks the task, and that sets off Pong, which puts it back in
  // review. Ping does not run a second time, hence two runs.
  expect(runs.data).toEqual(Array(2).fill({ status: 'completed' }))

  // Taken back, the same change sets off nothing.
  const calm = await addTask('Calm')
  // The same status that set off Ping above; the task must stay in review because the change is
  // marked as an undo.
  const back = { [calm.id]: { status: 'in_review' } }
  expect((await commit(back, { is_undo: true })).error).toBeNull()
  await runWork()
  expect((await taskOf(calm.id)).status).toBe('in_review')

  // Each sets off all three, and acts once on what began with one comment.
  for (const name of ['A', 'B', 'C']) {
    await rule(name, ['comment_added', {}], ['add_comment', { content: 'Again' }])
  }
  const loud = await addTask('Loud')
  await ben.client.from('workstep_comments').insert({ task_id: loud.id, content: 'Hi' } as never)
  await runWork()
  const echoes = await tasks().select('workstep_comments (id)').eq('id', loud.id).single()
  // One comment by Ben and one from each of the three rules. Their own comments are added comments
  // as well, so without a limit they would answer one another endlessly.
  expect(echoes.data?.workstep_comments).toHaveLength(1 + 3)

  // Whoever wrote a rule may read nothing here any more when it fails.
  await rule(
    'Lost',
    ['priority_changed', { to: ['low'] }],
    ['set_assignee', { assignee_id: eve.id }],
  )
  const makeBen = (role: string) =>
    sql('update public.workspace_members set role = $1 where user_id = $2', [role, ben.id])
  // A guest is not to read about the work here, so the notice of the failure goes to Ann instead.
  // Ben is made an editor again right after the run, because nearly all helpers write as Ben.
  await makeBen('guest')
  await tasks(ann).update({ priority: 'low' }).eq('id', loud.id).throwOnError()
  await runWork()
  await makeBen('editor')
  const told = await ann.client.from('notices').select('title').eq('event', 'failed')
  expect(told.data).toEqual([{ title: '“Lost” failed' }])
})

it('counts the week whole in which a report’s days begin', async () => {
  const { id } = await begin('Reported')
  const finished = ['2026-12-01', '2026-12-03', '2026-12-05', '2026-12-30']
  // The database would stamp the moment of the test.
  await sql(
    `with quiet as materialized (select set_config('session_replication_role', 'replica', true))
     insert into public.workstep_tasks (workspace_id, project_id, title, status, is_completed, created_at, completed_at)
     select $1, $2, day, 'done', true, '2026-11-30T12:00Z', (day || 'T12:00Z')::timestamptz from unnest($3::text[]) day, quiet`,
    [workspaceId, id, finished],
  )
  const { data } = await ann.client.rpc('workstep_report', {
    p_workspace_id: workspaceId,
    p_project_id: id,
    p_days: 30,
    p_today: '2027-01-02',
  })
  const { completed, weeks } = data as { completed: number; weeks: object[] }
  // Thirty days up to 2 January begin on 4 December, so the total counts the 5th and the 30th
  // alone. That day lies in the week of Monday 30 November, whose own figures are still whole: the
  // 1st, 3rd and 5th make three.
  expect(completed).toBe(2)
  expect(weeks).toHaveLength(5)
  expect(weeks[0]).toEqual({ start: '2026-11-30', created: 4, completed: 3 })
})

it('begins weeks where the workspace is, also after clocks have changed', async () => {
  const { id } = await begin('Far away')
  // New York is five hours behind UTC until its clocks change on 14 March, and four after. Its
  // Mondays therefore begin at 05:00Z on the 8th and at 04:00Z on the 15th, and each pair lies a
  // minute before and exactly on such a midnight.
  const moments = [
    '2027-03-08T04:59Z',
    '2027-03-08T05:00Z',
    '2027-03-15T03:59Z',
    '2027-03-15T04:00Z',
  ]
  await sql(
    `with quiet as materialized (select set_config('session_replication_role', 'replica', true))
     insert into public.workstep_tasks (workspace_id, project_id, title, created_at)
     select $1, $2, moment, moment::timestamptz from unnest($3::text[]) moment, quiet`,
    [workspaceId, id, moments],
  )
  const setZone = (timezone: string) =>
    ann.client.from('workspaces').update({ timezone }).eq('id', workspaceId)
  await setZone('America/New_York')
  const { data } = await ann.client.rpc('workstep_report', {
    p_workspace_id: workspaceId,
    p_project_id: id,
    p_days: 21,
    p_today: '2027-03-17',
  })
  await sql('select app.workstep_plan_day($1)', [workspaceId])
  // The newest planned morning of this workspace, read as a clock time in New York: it must be
  // five o'clock there, not five by UTC.
  const [morning] = await sql(
    `select (due_at at time zone 'America/New_York')::time::text as at from public.due_work
     where kind = 'workstep-morning' and payload ->> 'workspace_id' = $1::text order by created_at desc limit 1`,
    [workspaceId],
  )
  // Set back before anything is expected, so that a failure below doesn't leave the later tests in
  // another time zone.
  await setZone('UTC')
  // One minute before midnight on the 7th falls in the first week. The middle week takes its first
  // minute and its last, and the fourth moment opens the third week.
  expect((data as { weeks: object[] }).weeks).toEqual([
    { start: '2027-03-01', created: 1, completed: 0 },
    { start: '2027-03-08', created: 2, completed: 0 },
    { start: '2027-03-15', created: 1, completed: 0 },
  ])
  expect(morning).toEqual({ at: '05:00:00' })
})

it('finds tasks by parts of words, open ones first, in active projects of one’s own workspace', async () => {
  const over = await begin('Shipped')
  await addTask('Hoist the SAIL at 100%', { status: 'done' })
  await addTask('Mend the mainsail')
  await addTask('Sail the old boat', { project_id: over.id })
  // Sail the old boat would match as well, but its project is archived now.
  await ben.client.from('workstep_projects').update({ status: 'archived' }).eq('id', over.id)
  const find = async (person: TestUser, ...words: string[]) => {
    const asked = { p_workspace_id: workspaceId, p_words: words }
    const { data, error } = await person.client.rpc('workstep_find_tasks', asked)
    if (error) throw error
    return data.map(({ title }) => title)
  }
  expect(await find(vic, 'Sail')).toEqual(['Mend the mainsail', 'Hoist the SAIL at 100%'])
  // Every word must occur, not just one of them, so the mainsail drops out.
  expect(await find(vic, 'sail', '0%')).toEqual(['Hoist the SAIL at 100%'])
  // In a LIKE pattern the underscore stands for any one character and would find sail. Nothing is
  // found, so it is taken as it was typed.
  expect(await find(vic, 's_il')).toEqual([])
  expect(await find(eve, 'sail')).toEqual([])
})

it('counts the hours of a week once, though a task and its subtasks both name them', async () => {
  const { id } = await begin('Loaded')
  const own = { project_id: id, assignee_id: ben.id }
  const whole = await addTask('Whole', { ...own, estimated_hours: 10, due_date: '2027-01-06' })
  const part = { ...own, parent_task_id: whole.id, estimated_hours: 4, due_date: '2027-01-07' }
  await addTask('Part', part)
  // Steps without a day are done with the task.
  await addTask('Step', { ...part, estimated_hours: 3, due_date: null })
  // Overdue by weeks when today is 5 January, so its hour still has to be worked and is expected
  // on today's line.
  await addTask('Late', { ...own, estimated_hours: 1, priority: 'high', due_date: '2026-12-01' })
  await addTask('Later', { ...own, estimated_hours: 1, due_date: '2027-01-11' })
  const week = async (start: string) => {
    const asked = { p_workspace_id: workspaceId, p_project_id: id, p_start: start }
    const { data } = await vic.client.rpc('workstep_workload', { ...asked, p_today: '2027-01-05' })
    // Sorted as text with the day in front, so the order in which the rows arrive doesn't matter.
    return data!
      .map(({ day, tasks, hours, late, urgent }) => [day, tasks, Number(hours), late, urgent])
      .sort()
  }
  // Whole names 10 hours, of which 4 belong to Part on the next day, so 6 remain on the 6th. The 3
  // hours of Step lie within those 6 and add neither hours nor a task. Late shows on the 5th as
  // both late and urgent.
  expect(await week('2027-01-04')).toEqual([
    ['2027-01-05', 1, 1, 1, 1],
    ['2027-01-06', 1, 6, 0, 0],
    ['2027-01-07', 1, 4, 0, 0],
  ])
  // Late is not carried into the next week; it counts once, on today.
  expect(await week('2027-01-11')).toEqual([['2027-01-11', 1, 1, 0, 0]])
})

it('tells people each morning what is due, but not of archived projects', async () => {
  const due_date = '2020-01-02'
  const over = await begin('Over')
  await addTask('Not done yet', { assignee_id: ann.id, due_date })
  await addTask('Long gone', { assignee_id: ann.id, due_date, project_id: over.id })
  await ben.client.from('workstep_projects').update({ status: 'archived' }).eq('id', over.id)
  await backend.service.rpc('workstep_morning', { p_workspace_id: workspaceId })
  const { data } = await ann.client.from('notices').select().eq('event', 'due')
  expect(data).toMatchObject([{ title: '1 task is overdue', message: 'Not done yet' }])
  const mine = await ann.client.rpc('workstep_my_tasks')
  // The whole answer is searched as text, so the title must not turn up in any part of it.
  expect(JSON.stringify(mine.data)).not.toContain('Long gone')
})

it('tells whoever gave the work away once the person it went to has left', async () => {
  const lou = await backend.user('lou')
  const place = { workspace_id: workspaceId, user_id: lou.id }
  await backend.service.from('workspace_members').insert({ ...place, role: 'editor' })
  // Ben adds this task and so is the one who gave it to Lou. With Lou gone, the morning's notice
  // has to reach Ben, or nobody would hear that it is overdue.
  await addTask('Left behind', { assignee_id: lou.id, due_date: '2020-01-02' })
  await backend.service.from('workspace_members').delete().match(place)
  await ann.client.from('notices').delete().eq('event', 'due')
  await backend.service.rpc('workstep_morning', { p_workspace_id: workspaceId })
  const { data } = await ben.client.from('notices').select().eq('event', 'due')
  expect(data?.map(({ message }) => message).join()).toContain('Left behind')
})

it('takes tasks from other programs by an address, without an author', async () => {
  const { data: hook } = await ann.client
    .from('workstep_webhooks')
    .insert({
      workspace_id: workspaceId,
      project_id: project.id,
      name: 'Form',
      direction: 'incoming',
    })
    .select('id')
    .single()
  // Goes straight to the app with no signed-in person, as another program would; the id in the
  // address is all that says where the tasks belong.
  const call = (id: string, body: object) =>
    backend.app.fetch(
      new Request(`http://backend.test/functions/v1/workstep-webhook?type=incoming&id=${id}`, {
        method: 'POST',
        body: JSON.stringify(body),
      }),
    )
  expect((await call(crypto.randomUUID(), { title: 'No' })).status).toBe(404)
  const answer = await call(hook!.id, { tasks: [{ title: 'From a form', owner: 'Ann' }] })
  expect([answer.status, await answer.json()]).toEqual([200, { created: 1 }])
  // PostgreSQL text cannot hold a zero character, so this has to be turned down as a bad request
  // before it becomes a failure of the database.
  const unreadable = await call(hook!.id, { title: 'Zero \0' })
  expect([unreadable.status, await unreadable.json()]).toMatchObject([
    400,
    { code: 'invalid_request' },
  ])
  const { data } = await tasks().select().eq('title', 'From a form')
  // The owner is not matched to a person but kept as a line of the description, and a priority
  // that wasn't given becomes medium.
  expect(data).toMatchObject([
    { created_by: null, priority: 'medium', description: 'Owner: Ann', project_id: project.id },
  ])
})

it('records the timer’s minutes on their day, and keeps them when the task goes with its files', async () => {
  const day = utcToday()
  const task = await addTask('Timed')
  const start = (id: string) => ben.client.rpc('workstep_start_timer', { p_task_id: id })
  expect((await start(task.id)).error).toBeNull()
  // A person has one timer at a time, so a second start is refused even for the same task.
  expect((await start(task.id)).error?.message).toBe('Stop the current timer first')
  await sql(`update public.workstep_timers set started_at = now() - interval '90 seconds'`)
  const stopped = await ben.client.rpc('workstep_stop_timer', { p_day: day })
  // 90 seconds are 1.5 minutes, recorded as 2, and 2 / 60 is 0.033, which the task shows as 0.03
  // hours.
  expect(stopped.data).toBe(2)
  expect(Number((await taskOf(task.id)).actual_hours)).toBe(0.03)
  const file = { task_id: task.id, file_url: 'https://x.test/a', file_key: 'a.pdf', file_name: 'A' }
  await ben.client.from('workstep_attachments').insert(file as never)
  await change(task.id, { deleted_at: new Date().toISOString() })
  // Deleted tasks are kept for a while. Moving the mark two days back makes this one old enough
  // for the morning's run to remove it for good.
  await sql(
    `update public.workstep_tasks set deleted_at = now() - interval '2 days' where id = $1`,
    [task.id],
  )
  const morning = await backend.service.rpc('workstep_morning', { p_workspace_id: workspaceId })
  expect(morning.error).toBeNull()
  const gone = await sql(`select payload from public.due_work where kind = 'workstep-remove-files'`)
  // Only the work of removing the file is planned here, under its full path in the workspace. A
  // single row also means that no other test has left files to remove.
  expect(gone).toEqual([{ payload: { paths: [`${workspaceId}/workstep/a.pdf`] } }])
  const { data } = await ben.client.from('workstep_time_entries').select().eq('task_title', 'Timed')
  // The entry outlives its task: it has lost the task's id but still carries its title, by which
  // it is found here.
  expect(data).toMatchObject([{ task_id: null, duration_minutes: 2, day }])
})

it('writes down what a timer ran for when its person leaves, or may only read from now on', async () => {
  const task = await addTask('Left running')
  const members = backend.service.from('workspace_members')
  // Becoming a viewer and leaving both end the right to record hours and must close the timer;
  // becoming an admin doesn't, so that timer has to run on.
  const ends: Record<string, (userId: string) => PromiseLike<{ error: unknown }>> = {
    viewer: (userId) => members.update({ role: 'viewer' }).eq('user_id', userId),
    gone: (userId) => members.delete().eq('user_id', userId),
    admin: (userId) => members.update({ role: 'admin' }).eq('user_id', userId),
  }
  for (const [name, end] of Object.entries(ends)) {
    const person = await backend.user(name)
    await members.insert({ workspace_id: workspaceId, user_id: person.id, role: 'editor' })
    await person.client.rpc('workstep_start_timer', { p_task_id: task.id })
    const ran = name === 'gone' ? '50 hours' : '90 minutes'
    await sql(
      `update public.workstep_timers set started_at = now() - $2::interval where user_id = $1`,
      [person.id, ran],
    )
    expect((await end(person.id)).error).toBeNull()
  }
  const { data } = await tasks(ann)
    .select('actual_hours, workstep_time_entries (duration_minutes, description)')
    .eq('id', task.id)
    .single()
  // The viewer's 90 minutes are 1.5 hours. The 50 hours are cut to a day, 1440 minutes or 24
  // hours, with the true length noted beside them, and together that makes 25.5. The admin's timer
  // has written nothing yet.
  expect(data).toEqual({
    actual_hours: 25.5,
    workstep_time_entries: [
      { duration_minutes: 90, description: null },
      { duration_minutes: 1440, description: 'The timer ran for 50 hours.' },
    ],
  })
  // The one timer left is the admin's.
  expect(await sql('select count(*)::int as n from public.workstep_timers')).toEqual([{ n: 1 }])
  // Whoever closes their account takes their hours along.
  const leaver = await backend.user('leaver')
  await members.insert({ workspace_id: workspaceId, user_id: leaver.id, role: 'editor' })
  await leaver.client.rpc('workstep_start_timer', { p_task_id: task.id })
  // Nothing is checked after this: the test is that the account can be deleted at all while its
  // timer is still running.
  await sql('delete from auth.users where id = $1', [leaver.id])
})
