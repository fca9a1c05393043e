/*
 * Lists the parts of a contact with one button for required and one for visible. Every click
 * rebuilds the full list from the current validation with one entry changed and hands it to
 * changeValidation.
 */
import { Asterisk, Eye, EyeOff } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { type ContactField, contactFieldsOf } from '#lib/forms/form.ts'
import type { SectionProps } from '../QuestionSettings.tsx'

/** Which parts of a contact are asked for. */
export function ContactFieldsSection({ question, questions }: SectionProps) {
  const fields = contactFieldsOf(question.validation)
  // The whole list is written because changeValidation replaces contactFields and doesn't merge
  // into it. Hiding a field also clears required, so no hidden field is demanded by this panel. A
  // required field that is hidden and shown again therefore comes back optional, and its asterisk
  // button is disabled in between.
  const write = (key: string, values: Partial<ContactField>) =>
    questions.changeValidation(question, {
      contactFields: fields.map((field) => (field.key === key ? { ...field, ...values } : field)),
    })
  return (
    <FieldGroup label="Fields">
      <ul>
        {fields.map(({ key, label, visible, required }) => (
          <li key={key} className="flex items-center gap-1">
            <span className={cn('flex-1', !visible && 'text-muted-foreground line-through')}>
              {label}
            </span>
            <IconButton
              icon={Asterisk}
              label={required ? 'Make optional' : 'Make required'}
              aria-pressed={required}
              disabled={!visible}
              className={cn(required && 'text-primary')}
              onClick={() => write(key, { required: !required })}
            />
            <IconButton
              icon={visible ? Eye : EyeOff}
              label={visible ? 'Hide field' : 'Show field'}
              onClick={() =>
                write(key, visible ? { visible: false, required: false } : { visible: true })
              }
            />
          </li>
        ))}
      </ul>
    </FieldGroup>
  )
}
