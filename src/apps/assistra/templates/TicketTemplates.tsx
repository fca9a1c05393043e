/*
 * Shows a workspace's ticket templates as an editable register, with the defaults that a new
 * ticket can start from. The fields are described once at module level, where the known priorities
 * and channels become choices, and the page adds the workspace and the right to edit.
 */
import { FilePlus2 } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { statusWords, ticketChannels, ticketPriorities } from '#lib/support/ticket.ts'
import { useHelpdesk } from '../records/desk.ts'
import { type TicketTemplate, ticketTemplates } from '../records/replyTools.ts'

/**
 * Keeps each value as it is stored and takes its label from statusWords, so a changed wording
 * leaves the records alone.
 */
const worded = (values: readonly string[]) =>
  values.map((value) => ({ value, label: statusWords(value) }))

/**
 * Standing outside the component, this is the same object on each render and needs no useMemo,
 * unlike a register whose actions reach into component state.
 */
const register = defineRegister<TicketTemplate>({
  id: 'ticket-template',
  noun: 'template',
  icon: FilePlus2,
  hint: 'What callers ask most, filled in before you type.',
  records: ticketTemplates,
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'subject_template',
      label: 'Subject',
      required: true,
      help: 'You can write {{customer}}.',
    },
    { key: 'body_template', label: 'What they ask', kind: 'long', blank: '', list: 'more' },
    {
      key: 'default_priority',
      label: 'Priority',
      kind: 'choice',
      choices: worded(ticketPriorities),
      initial: 'medium',
      width: 110,
    },
    {
      key: 'default_channel',
      label: 'Came by',
      kind: 'choice',
      choices: worded(ticketChannels),
      initial: 'phone',
      width: 110,
    },
    { key: 'default_tags', label: 'Tags', kind: 'tags', list: 'more' },
    {
      key: 'is_active',
      label: 'Offered for new tickets',
      kind: 'flag',
      initial: true,
      list: false,
    },
    { key: 'usage_count', label: 'Used', kind: 'number', form: false, width: 80 },
  ],
})

export default function TicketTemplates() {
  const { workspaceId, canEdit } = useHelpdesk()
  return <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
}
