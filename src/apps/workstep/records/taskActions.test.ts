// @vitest-environment jsdom
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import * as offers from '#core/live/offerUndo.ts'
import { followKeptList, keptListOf } from '#core/live/openLists.ts'
import { toast } from '#core/ui/toast.tsx'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { dependenciesOf } from './dependencies.ts'
import { taskActions } from './taskActions.ts'
import { descriptionKey, newTaskRow, taskRows } from './taskRows.ts'

/**
 * Set once before the tests and shared by them all. The tests build on each other's data: the
 * second one needs the task that the first deleted and brought back.
 */
let backend: TestBackend
let ann: TestUser
let projectId: string
let workspaceId: string
let stop: () => void

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  // From here on the code under test reaches the database as this user, through the same client
  // the tests read with.
  connect(ann.client)
  workspaceId = await backend.workspace(ann)
  const { data } = await ann.client.rpc('workstep_begin_project', {
    p_workspace_id: workspaceId,
    p_project: { name: 'Roof' },
    p_tasks: ['Order tiles', 'Rent a crane'].map((title) => ({ title, section: 'To Do' })),
  })
  projectId = data!.id
  await list().load()
  stop = followKeptList(taskRows, ann.id, projectId)
})
// The list stops following and ends before the backend it talks to is closed.
afterAll(async () => {
  stop()
  await list().end()
  await backend.close()
})

const list = () => keptListOf(taskRows, ann.id, projectId)
const taskNamed = (title: string) =>
  list()
    .rows()
    .find((task) => task.title === title)!
/**
 * Built anew at each call, because the actions work out places from the rows they were given. A
 * kept set would go on using the tasks from before the last change.
 */
const actions = () =>
  taskActions({
    projectId,
    userId: ann.id,
    tasks: list().rows(),
    taskOf: (id) =>
      list()
        .rows()
        .find((task) => task.id === id),
    subtasksOf: () => [],
    sections: [],
    change: list().change,
  })
const stored = async (id: string) =>
  (await ann.client.from('workstep_tasks').select().eq('id', id).single()).data!
/** Until the window has read what the database made of its change. */
const isReadBack = (id: string) =>
  expect
    .poll(async () => {
      const { updated_at } = await stored(id)
      const held = list()
        .rows()
        .find((task) => task.id === id)
      // An empty queue alone isn't enough: the row held here may still carry the time this window
      // gave it. Equal times show that the database's version has arrived.
      return list().waiting().length === 0 && held?.updated_at === updated_at
    })
    .toBe(true)

it('takes back a deletion, a move and the finishing of many, also once they are stored', async () => {
  const offered = vi.spyOn(offers, 'offerUndo')
  const told = vi.spyOn(toast, 'info')
  const ids = ['Order tiles', 'Rent a crane'].map((title) => taskNamed(title).id)
  // The spy still calls the real offerUndo, and the second argument of its last call is the way
  // back. Waiting first makes the undo face rows as the database returned them, not just as this
  // window wrote them.
  const takeBack = async () => {
    for (const id of ids) await isReadBack(id)
    await offered.mock.lastCall![1]()
  }

  actions().deleteTasks(ids)
  await takeBack()
  for (const id of ids) expect((await stored(id)).deleted_at).toBeNull()

  // The place is read before the move, to compare with afterwards. The task has to start in a
  // section, since a move within the same one offers no undo.
  const { section_id, position } = await stored(ids[1]!)
  actions().moveTask(ids[1]!, null)
  await takeBack()
  expect(await stored(ids[1]!)).toMatchObject({ section_id, position })

  actions().updateTasks(ids, 'Completed 2 tasks', { is_completed: true })
  // Checked without waiting: the time is stamped here at once, before the database answers.
  expect(taskNamed('Order tiles').completed_at).not.toBeNull()
  await takeBack()
  for (const id of ids) {
    expect(await stored(id)).toMatchObject({ status: 'todo', completed_at: null })
  }
  // Adding tasks through the actions returns rows, not a step, so the change goes straight to the
  // list to get hold of undo and redo. That is also why `today` is given by hand.
  const added = newTaskRow(projectId, ann.id, { title: 'Mistaken', position: 5000 })
  const step = list().change({ added: [added], along: { today: '2027-01-02' } })
  await step.stored
  await isReadBack(added.id)
  await step.undo()
  // Undoing an addition leaves the row in the table, marked as deleted, and redo clears the mark.
  expect((await stored(added.id)).deleted_at).not.toBeNull()
  await isReadBack(added.id)
  await step.redo()
  expect((await stored(added.id)).deleted_at).toBeNull()
  // Nobody else was here.
  expect(told).not.toHaveBeenCalled()
})

it('asks before it writes over what a colleague wrote in the description meanwhile', async () => {
  const { id } = taskNamed('Order tiles')
  // Written past the kept list, as a colleague's change would be.
  await ann.client.from('workstep_tasks').update({ description: 'Red ones' }).eq('id', id)
  // The words have arrived here while somebody was typing in the same place.
  queryClient.setQueryData(descriptionKey(id), 'Red ones')
  // The last argument says the field was empty when typing began. The database holds "Red ones" by
  // now, so the two differ and a question is raised.
  actions().updateTask(id, { description: 'Blue ones' }, { description: null })
  await expect.poll(() => list().state().questions.length).toBe(1)
  // Until the question is answered, the colleague's words stay in the database.
  expect((await stored(id)).description).toBe('Red ones')
  list().answer(list().state().questions, true)
  await expect.poll(async () => (await stored(id)).description).toBe('Blue ones')
})

it('keeps a pasted task whose text holds what no database can', async () => {
  const { id } = actions().createTask({ title: 'Rent\0 a \ud83d', description: 'Soon\0' })
  await expect.poll(() => list().waiting().length).toBe(0)
  expect(await stored(id)).toMatchObject({ title: 'Rent a \ufffd', description: 'Soon' })
})

it('reads every dependency of a project that has more than one answer holds', async () => {
  // Each task waits for all those before it, so 46 tasks make 0 + 1 + ... + 45 = 1035 links.
  // Pointing only backwards also keeps them free of circles.
  const tasks = Array.from({ length: 46 }, (_, i) => ({ id: crypto.randomUUID(), title: `${i}` }))
  const own = { project_id: projectId, workspace_id: workspaceId }
  await ann.client
    .from('workstep_tasks')
    .insert(tasks.map((task) => ({ ...task, ...own })) as never)
  const pairs = tasks.flatMap(({ id }, i) =>
    tasks.slice(0, i).map((blocker) => ({ task_id: id, depends_on_task_id: blocker.id, ...own })),
  )
  const added = await backend.service.from('workstep_task_dependencies').insert(pairs as never)
  expect(added.error).toBeNull()
  const found = await queryClient.fetchQuery(dependenciesOf(projectId))
  // Counting distinct ids keeps a link that was read twice from hiding one that was missed.
  expect(new Set(found.map(({ id }) => id)).size).toBe(pairs.length)
})
