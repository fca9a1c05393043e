import { History, Power, Shield } from 'lucide-react'
import { useMemo, useState } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { plural } from '#lib/text.ts'
import {
  type RetentionEvent,
  type RetentionPolicy,
  retentionLook,
  retentionPolicyRecords,
  useInksealRetention,
} from './retention.ts'
import { SwitchOnDialog } from './SwitchOnDialog.tsx'

const actions = ['archive', 'delete', 'anonymize'].map((value) => {
  const { label, tone } = retentionLook(value)
  return { value, label, tone }
})

const events: Column<RetentionEvent>[] = [
  {
    id: 'title',
    header: 'Agreement',
    sort: ({ document_title }) => document_title,
    cell: ({ document_title }) => document_title,
  },
  {
    id: 'outcome',
    header: 'What was done',
    width: 150,
    sort: ({ outcome }) => outcome,
    cell: ({ outcome }) => {
      const { icon: Icon, tone, label } = retentionLook(outcome)
      return (
        <Badge tone={tone}>
          <Icon aria-hidden className="size-3" /> {label}
        </Badge>
      )
    },
  },
  { id: 'detail', header: 'Why', cell: ({ detail }) => detail },
  {
    id: 'time',
    header: 'Time',
    width: 180,
    sort: ({ executed_at }) => executed_at,
    cell: ({ executed_at }) => writeMoment(executed_at),
  },
]

/** How long agreements are kept, and what happens then. */
export default function InksealRetentionPolicies() {
  const { currentWorkspace } = useWorkspace()
  const { eventQuery } = useInksealRetention(currentWorkspace?.id)
  const [starting, setStarting] = useState<RetentionPolicy>()
  const register = useMemo(
    () =>
      defineRegister<RetentionPolicy>({
        id: 'retention',
        noun: 'policy',
        plural: 'policies',
        icon: Shield,
        hint: 'Agreements that are over can be filed, anonymized or deleted after some time.',
        records: retentionPolicyRecords,
        removal: 'What it has done stays done.',
        fields: [
          { key: 'name', label: 'Name', required: true, isWide: true },
          {
            key: 'legal_hold',
            label: 'Legal hold',
            kind: 'flag',
            help: 'Keeps its agreements from all other policies, whatever their age.',
            list: false,
          },
          {
            key: 'action',
            label: 'What happens',
            kind: 'choice',
            choices: actions,
            initial: 'archive',
            form: true,
            cell: ({ action, legal_hold }) => {
              const { tone, label } = retentionLook(legal_hold ? 'held' : action)
              return <Badge tone={tone}>{legal_hold ? 'Legal hold' : label}</Badge>
            },
          },
          {
            key: 'retention_days',
            label: 'After',
            kind: 'number',
            required: true,
            initial: '2555',
            help: 'Days since the agreement was completed, declined, withdrawn or ran out.',
            cell: ({ retention_days, legal_hold }) =>
              legal_hold ? '—' : plural(retention_days, 'day'),
            check: (days) =>
              Number(days) >= 1 && Number(days) <= 36500 ? undefined : 'At least one day.',
          },
          {
            key: 'document_types',
            label: 'Only for types',
            kind: 'tags',
            isWide: true,
            help: 'Such as contract, nda. All agreements without any.',
          },
          { key: 'description', label: 'Description', kind: 'long', list: 'more' },
        ],
        statusOf: ({ is_active }) => (is_active ? 'on' : 'off'),
        statuses: {
          column: 'is_active',
          values: { on: { label: 'On', tone: 'success' }, off: { label: 'Off', tone: 'neutral' } },
        },
        actions: (policy) => [
          {
            id: `retention.switch.${policy.id}`,
            label: policy.is_active ? 'Switch off' : 'Switch on…',
            icon: Power,
            run: () =>
              policy.is_active || policy.legal_hold
                ? retentionPolicyRecords.update({ id: policy.id, is_active: !policy.is_active })
                : setStarting(policy),
          },
        ],
      }),
    [],
  )
  return (
    <>
      <RegisterView
        register={register}
        scopeId={currentWorkspace?.id}
        canEdit={reaches(currentWorkspace?.role, 'admin')}
      />
      <Section title="What was done">
        <DataTable
          label="What was done"
          columns={events}
          rows={eventQuery.data}
          query={eventQuery}
          rowId={({ id }) => id}
          empty={
            <EmptyState
              icon={History}
              title="Nothing yet"
              description="Each agreement that a policy has taken stands here."
            />
          }
          className="max-h-96"
        />
      </Section>
      {starting && <SwitchOnDialog policy={starting} onClose={() => setStarting(undefined)} />}
    </>
  )
}
