import { useQuery } from '@tanstack/react-query'
import { CheckCheck, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { capitalize } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { colleaguesOf } from '../../security/members.ts'
import { useApprovals } from './approvals.ts'
import { NewApprovalRuleDialog } from './NewApprovalRuleDialog.tsx'

export default function ApprovalRulesPage() {
  const { ruleQuery, createRule, toggleRule, deleteRule } = useApprovals()
  const company = useActiveCompany()
  const people = useQuery(colleaguesOf(company?.workspace_id)).data ?? []
  const { money } = useFinanceFormats()
  const isAdmin = useMay('admin')
  const confirm = useConfirm()
  const [isAdding, setIsAdding] = useState(false)
  const add: Command = {
    id: 'approval.rule',
    label: 'New rule',
    icon: Plus,
    shortcut: 'n',
    available: isAdmin,
    run: () => setIsAdding(true),
  }
  useCommands([add])
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Orders and bills above these amounts wait until the people named here agree.
        </p>
        {isAdmin && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Approval rules"
        fill
        rows={ruleQuery.data}
        query={ruleQuery}
        rowId={({ id }) => id}
        columns={[
          { id: 'name', header: 'Name', sort: ({ name }) => name, cell: ({ name }) => name },
          {
            id: 'type',
            header: 'Document',
            width: 140,
            sort: ({ document_type }) => document_type,
            cell: ({ document_type }) => capitalize(document_type.replaceAll('_', ' ')),
          },
          {
            id: 'amount',
            header: 'From',
            width: 130,
            align: 'right',
            sort: ({ min_amount }) => min_amount,
            cell: ({ min_amount }) => money(min_amount),
          },
          {
            id: 'approvers',
            header: 'Approvers',
            cell: ({ approver_ids }) =>
              approver_ids
                .map((id) => people.find(({ userId }) => userId === id)?.name ?? 'Someone who left')
                .join(', '),
          },
          {
            id: 'active',
            header: 'Active',
            width: 90,
            cell: ({ id, name, is_active }) => (
              <Switch
                aria-label={`${name} is active`}
                checked={is_active}
                disabled={!isAdmin}
                onCheckedChange={(on) => void toggleRule(id, on)}
              />
            ),
          },
        ]}
        rowCommands={
          isAdmin
            ? ({ id, name }) => [
                {
                  id: `approval.rule.delete.${id}`,
                  label: 'Delete',
                  icon: Trash2,
                  destructive: true,
                  run: async () => {
                    const title = `Delete “${name}”?`
                    if (await confirm({ title, confirmLabel: 'Delete' })) await deleteRule(id)
                  },
                },
              ]
            : undefined
        }
        empty={
          <EmptyState
            icon={CheckCheck}
            title="No rules yet"
            description="Without one, whoever may post orders and bills does so alone."
            command={add}
          />
        }
      />
      {isAdding && (
        <NewApprovalRuleDialog onCreate={createRule} onClose={() => setIsAdding(false)} />
      )}
    </>
  )
}
