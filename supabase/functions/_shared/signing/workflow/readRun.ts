import { readSteps } from '#lib/signing/workflowSteps.ts'
import { asService } from '../../clients.ts'
import { dataOf } from '../../dataOf.ts'
import type { FunctionHost } from '../../host.ts'
import type { Standing } from '../../steps/runSteps.ts'

export type Run = NonNullable<Awaited<ReturnType<typeof readRun>>>

/** A run whose time has come, with its agreement as it is now and the people of its workspace. */
export async function readRun(host: FunctionHost, id: string) {
  const db = asService(host)
  const due = dataOf(await db.rpc('inkseal_due_run', { p_run_id: id }))
  const [now] = due
  if (!now) return undefined
  const data = dataOf(
    await db
      .from('inkseal_workflow_runs')
      .select('*, inkseal_workflows (name), inkseal_documents (*), workspaces (name)')
      .eq('id', id)
      .maybeSingle(),
  )
  if (!data?.inkseal_documents) return undefined
  const { inkseal_documents: document, inkseal_workflows: workflow, workspaces, ...run } = data

  const own = { document_id: document.id }
  const [signers, fields, members] = await Promise.all([
    db
      .from('inkseal_signers')
      .select('id, name, email, role, status')
      .match(own)
      .order('order_position'),
    db.from('inkseal_fields').select('label, value').match(own),
    db
      .from('workspace_members')
      .select(
        'user_id, role, profiles!workspace_members_profile_user_id_fkey (display_name, email)',
      )
      .eq('workspace_id', document.workspace_id),
  ])
  const failure = signers.error ?? fields.error ?? members.error
  if (failure) throw failure
  const editors = (members.data ?? []).flatMap(({ user_id, role, profiles }) =>
    ['owner', 'admin', 'editor'].includes(role) && profiles
      ? [
          {
            id: user_id,
            name: profiles.display_name ?? profiles.email ?? '',
            email: profiles.email ?? '',
          },
        ]
      : [],
  )
  const ownerId = document.owner_id ?? document.created_by
  const answering = members.data?.find(({ user_id }) => user_id === run.answered_by)
  return {
    ...run,
    step: run.step_id,
    woken: (now.woken ?? undefined) as Standing['woken'],
    workspace_id: document.workspace_id,
    steps: readSteps(run.steps),
    workflow: workflow.name,
    company: workspaces.name,
    document,
    signers: signers.data ?? [],
    fields: fields.data ?? [],
    members: editors,
    owner: editors.find((editor) => editor.id === ownerId),
    /** Whether whoever answers for this run may send the agreement, withdraw it and give it away. */
    actsForOwner:
      ['owner', 'admin'].includes(answering?.role ?? '') ||
      (answering?.role === 'editor' &&
        [document.owner_id, document.created_by].includes(answering.user_id)),
  }
}
