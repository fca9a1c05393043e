import { Plus, Workflow as WorkflowIcon } from 'lucide-react'
import { useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { matchesSearch } from '#lib/text.ts'
import { Approvals } from './Approvals.tsx'
import { WorkflowBuilder } from './WorkflowBuilder.tsx'
import { WorkflowDialog } from './WorkflowDialog.tsx'
import { type WorkflowFilter, WorkflowList } from './WorkflowList.tsx'
import { WorkflowRuns } from './WorkflowRuns.tsx'
import { useInksealWorkflows } from './workflows.ts'

/** What follows by itself when something happens to an agreement. */
export default function InksealWorkflows() {
  const workspaceId = useWorkspace().currentWorkspace?.id
  const { workflows, query, createWorkflow } = useInksealWorkflows(workspaceId)
  useLiveRows(
    ['inkseal_workflow_runs', 'inkseal_workflow_step_results'],
    'workspace_id',
    workspaceId,
  )
  const [selectedId, setSelectedId] = useState<string>()
  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<WorkflowFilter>('all')
  const [isAdding, setAdding] = useState(false)
  const shown = workflows.filter(
    ({ name, description, isActive }) =>
      (filter === 'all' || isActive === (filter === 'active')) &&
      matchesSearch(search, [name, description]),
  )
  const selected = workflows.find(({ id }) => id === selectedId) ?? shown[0]
  const add: Command = {
    id: 'workflow.add',
    label: 'New workflow',
    icon: Plus,
    run: () => setAdding(true),
  }
  useCommands([add])

  return (
    <>
      <Approvals workspaceId={workspaceId} />
      {workflows.length > 0 && (
        <Toolbar className="justify-end">
          <CommandButton command={add} variant="default" />
        </Toolbar>
      )}
      <QueryView
        query={query}
        failure="The workflows could not be loaded."
        empty={
          <EmptyState
            icon={WorkflowIcon}
            title="No workflows yet"
            description="Tag, file, assign or announce agreements by themselves when they are sent, signed or declined."
            actionLabel="New workflow"
            onAction={add.run}
          />
        }
      >
        {() => (
          <div className="grid grid-cols-[18rem_minmax(0,1fr)] items-start gap-6">
            <WorkflowList
              workflows={shown}
              selectedId={selected?.id}
              search={search}
              filter={filter}
              onSelect={setSelectedId}
              onSearchChange={setSearch}
              onFilterChange={setFilter}
            />
            {selected && workspaceId && (
              <div key={selected.id} className="flex min-w-0 flex-col gap-8">
                <WorkflowBuilder workspaceId={workspaceId} workflow={selected} />
                <WorkflowRuns workspaceId={workspaceId} workflowId={selected.id} />
              </div>
            )}
          </div>
        )}
      </QueryView>
      {isAdding && workspaceId && (
        <WorkflowDialog
          onSave={async (values) => {
            const { id } = await createWorkflow({ workspace_id: workspaceId, ...values })
            setSelectedId(id)
          }}
          onClose={() => setAdding(false)}
        />
      )}
    </>
  )
}
