import { assessments } from '../records/assessments.ts'
import { saveTest } from '../records/tests.ts'
import type { ReadyTest } from './readyTests.ts'

/** Copies a ready-made test into the workspace, where it can be changed like any other. */
export async function copyReadyTest(workspaceId: string, ready: ReadyTest): Promise<string> {
  const { title, description, category, difficulty, duration_minutes, tags, questions } = ready
  const test = { title, description, category, difficulty, duration_minutes, tags }
  const settings = { randomize: true, show_results: false, anti_cheat: true }
  const { id } = await saveTest(workspaceId, { ...test, settings }, questions)
  return id
}

/** The same, with an assessment to which people can be invited at once. */
export async function beginWith(workspaceId: string, ready: ReadyTest): Promise<string> {
  const test_id = await copyReadyTest(workspaceId, ready)
  const { id } = await assessments.add({
    workspace_id: workspaceId,
    title: ready.title,
    description: ready.description,
    tests: [{ test_id, weight: 100 }],
  })
  return id
}
