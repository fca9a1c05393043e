/*
 * Describes how SLA policies are listed and edited, and hands that description to the shared
 * register view. The description is built once, when the module loads, so it holds nothing of a
 * user or workspace. Those come in at render, from the helpdesk hook.
 */
import { AlarmClock } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { roundTo } from '#lib/number.ts'
import { statusWords, ticketPriorities } from '#lib/support/ticket.ts'
import { useHelpdesk } from '../records/desk.ts'
import { type SlaPolicy, slaPolicies } from '../records/rules.ts'

/**
 * A missing limit shows as a dash, so that nobody reads it as zero hours: null gives the dash,
 * while 0 is still rounded and gets its "h".
 */
const hours = (value: number | null) => (value === null ? '—' : `${roundTo(value, 2)}h`)

const register = defineRegister<SlaPolicy>({
  id: 'sla-policy',
  noun: 'SLA policy',
  plural: 'SLA policies',
  icon: AlarmClock,
  hint: 'How long customers may wait, by priority. Nights and weekends count; the clock stands while you wait for the customer.',
  records: slaPolicies,
  removal: 'Tickets that are open now keep their deadlines.',
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'priority',
      label: 'Priority',
      kind: 'choice',
      choices: ticketPriorities.map((value) => ({ value, label: statusWords(value) })),
      initial: 'high',
      width: 120,
    },
    {
      key: 'first_response_hours',
      label: 'Hours to the first answer',
      kind: 'decimal',
      width: 190,
      cell: ({ first_response_hours }) => hours(first_response_hours),
    },
    {
      key: 'resolution_hours',
      label: 'Hours to the solution',
      kind: 'decimal',
      width: 170,
      cell: ({ resolution_hours }) => hours(resolution_hours),
    },
    { key: 'description', label: 'Description', kind: 'long', list: 'more' },
  ],
})

export default function Deadlines() {
  // The workspace scopes the records, and canManage decides whether they can be edited or just
  // read.
  const { workspaceId, canManage } = useHelpdesk()
  return <RegisterView register={register} scopeId={workspaceId} canEdit={canManage} />
}
