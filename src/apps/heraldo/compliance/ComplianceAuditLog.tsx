/*
 * Shows the workspace's compliance events and lets people add their own entries and resolve open
 * ones. The register is built by a function because removal depends on the role: the component
 * works out whether the user is an admin and passes that in. Stored codes are turned into labels
 * through the choice lists of the log module, which also fill the form. Existing events cannot be
 * edited; resolving is the one change a row offers.
 */
import { Check, Scale } from 'lucide-react'
import { useMemo } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import {
  type ComplianceEvent,
  categories,
  complianceLog,
  eventTypes,
  regulations,
  resolveEvent,
  severities,
} from './complianceLog.ts'

/**
 * The last argument is what shows when the value is null or not in the list. A missing category
 * becomes General, while an unknown event type shows its raw code.
 */
const labelOf = (
  choices: readonly { value: string; label: string }[],
  value: string | null,
  other: string,
) => choices.find((choice) => choice.value === value)?.label ?? other

/**
 * An entry can be added but not rewritten, and deleted by admins alone, so the log stays usable as
 * evidence.
 */
const registerFor = (canRemove: boolean) =>
  defineRegister<ComplianceEvent>({
    id: 'compliance',
    noun: 'event',
    icon: Scale,
    hint: 'Who agreed, who left and who complained, written down as it happens. Add what you did yourselves, such as answering a request.',
    records: complianceLog,
    isLong: true,
    isReadable: true,
    canChange: false,
    canRemove,
    removal: 'It will be missing when somebody asks for it.',
    fields: [
      { key: 'description', label: 'What happened', kind: 'long', required: true },
      {
        key: 'event_type',
        label: 'Kind',
        kind: 'choice',
        choices: eventTypes,
        initial: 'audit_check',
        width: 190,
        cell: ({ event_type }) => labelOf(eventTypes, event_type, event_type),
      },
      {
        key: 'category',
        label: 'Category',
        kind: 'choice',
        choices: categories,
        initial: 'general',
        width: 110,
        cell: ({ category }) => labelOf(categories, category, 'General'),
      },
      {
        key: 'severity',
        label: 'Severity',
        kind: 'choice',
        choices: severities,
        initial: 'info',
        width: 130,
        // Resolved wins over the severity, so a critical event shows the green badge once it is
        // dealt with. An unknown severity reads Info and gets no tone.
        cell: ({ severity, resolved }) =>
          resolved ? (
            <Badge tone="success">Resolved</Badge>
          ) : (
            <Badge tone={severities.find(({ value }) => value === severity)?.tone}>
              {labelOf(severities, severity, 'Info')}
            </Badge>
          ),
      },
      { key: 'subscriber_email', label: 'Reader', width: 190 },
      { key: 'campaign_name', label: 'Campaign', list: 'more' },
      {
        key: 'regulation',
        label: 'Regulation',
        kind: 'choice',
        choices: regulations,
        list: 'more',
        // A regulation outside the list still shows, in capitals: pdpa would read PDPA. Without
        // one there is a dash.
        cell: ({ regulation }) =>
          regulation ? labelOf(regulations, regulation, regulation.toUpperCase()) : '—',
      },
      { key: 'resolved_by', label: 'Resolved by', form: false, list: 'more' },
      {
        key: 'created_at',
        label: 'When',
        kind: 'moment',
        form: false,
        width: 100,
        cell: ({ created_at }) => (
          <span title={writeMoment(created_at)}>{relativeTime(created_at)}</span>
        ),
      },
    ],
    // Offered for open events above info: an unresolved warning has the action, an info entry
    // never does, and a resolved one has it no longer.
    actions: ({ id, resolved, severity }) => [
      {
        id: `compliance.resolve.${id}`,
        label: 'Resolve',
        icon: Check,
        available: !resolved && severity !== 'info',
        run: () => resolveEvent(id),
      },
    ],
  })

/** What must be shown to whoever asks how the workspace treats its readers. */
export default function ComplianceAuditLog() {
  const { workspaceId, canEdit } = useMarketing()
  const { currentWorkspace } = useWorkspace()
  const isAdmin = reaches(currentWorkspace?.role, 'admin')
  // Keeps the same register object between renders and builds a new one when the admin right
  // changes, for instance after switching to a workspace with another role.
  const register = useMemo(() => registerFor(isAdmin), [isAdmin])
  return <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
}
