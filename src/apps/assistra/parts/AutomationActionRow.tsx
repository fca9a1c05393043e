/*
 * Edits one action as a pair of fields, its type and a value whose control depends on that type.
 * The row holds no state of its own: each change goes up as a complete action, and the parent
 * passes the result back in.
 */
import { X } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { actionTypes, type HelpdeskAction } from '#lib/support/actions.ts'
import { statusWords, ticketPriorities, ticketStatuses } from '#lib/support/ticket.ts'
import { useHelpdeskAgents } from '../records/agents.ts'
import { actionIcons } from './actionIcons.ts'
import { TagField } from './TagField.tsx'

interface AutomationActionRowProps {
  action: HelpdeskAction
  onChange: (action: HelpdeskAction) => void
  onRemove: () => void
}

/** One action: what is done, and with which value. */
export function AutomationActionRow({ action, onChange, onRemove }: AutomationActionRowProps) {
  // Choosing another type empties the value, because a reply's text would mean nothing as a status
  // or an agent. Changing the value keeps the type.
  return (
    <div className="flex items-start gap-2">
      <Select
        aria-label="What is done"
        className="w-40 shrink-0"
        value={action.type}
        onValueChange={(type) => onChange({ type, value: '' })}
        options={Object.entries(actionTypes).map(([value, label]) => {
          // A type without an icon is still offered, only with its label.
          const Icon = actionIcons[value]
          return { value, label, icon: Icon && <Icon aria-hidden /> }
        })}
      />
      <div className="min-w-0 flex-1">
        <ActionValue action={action} onChange={(value) => onChange({ ...action, value })} />
      </div>
      <IconButton icon={X} label="Remove this action" variant="ghost" onClick={onRemove} />
    </div>
  )
}

interface ActionValueProps {
  action: HelpdeskAction
  onChange: (value: HelpdeskAction['value']) => void
}

function ActionValue({ action: { type, value }, onChange }: ActionValueProps) {
  const { answering } = useHelpdeskAgents()
  // A value is either one string or a list: ['vip', 'late'] becomes "vip, late" for the controls
  // that take plain text.
  const text = Array.isArray(value) ? value.join(', ') : value
  // An empty text is passed as null, so that it stands for no choice rather than for an option
  // with an empty value.
  const choose = (placeholder: string, options: { value: string; label: string }[]) => (
    <Select
      aria-label={placeholder}
      placeholder={placeholder}
      value={text || null}
      onValueChange={onChange}
      options={options}
    />
  )
  const worded = (values: readonly string[]) =>
    values.map((each) => ({ value: each, label: statusWords(each) }))
  switch (type) {
    case 'reply':
    case 'note':
      return (
        <Textarea
          dir="auto"
          aria-label={type === 'reply' ? 'Reply' : 'Note'}
          placeholder={type === 'reply' ? 'Reply message...' : 'For your colleagues...'}
          value={text}
          onChange={({ target }) => onChange(target.value)}
        />
      )
    case 'status':
      return choose('Select status', worded(ticketStatuses))
    case 'priority':
      return choose('Select priority', worded(ticketPriorities))
    case 'assign':
      // "me" is stored as it stands, next to real user ids, so the agent is not settled while the
      // action is being edited.
      return choose('Select agent', [
        { value: 'me', label: 'Whoever runs it' },
        ...answering.map(({ user_id, display_name }) => ({ value: user_id, label: display_name })),
      ])
    case 'add_tags':
    case 'remove_tags':
      // The tag field needs a list: 'vip' becomes ['vip'], and the empty string of a newly chosen
      // type becomes [].
      return (
        <TagField
          aria-label="Tags"
          value={Array.isArray(value) ? value : value ? [value] : []}
          onChange={onChange}
        />
      )
    default:
      // A type not handled above gets no value field, though the row can still be changed or
      // removed.
      return null
  }
}
