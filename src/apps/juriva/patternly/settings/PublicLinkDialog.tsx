import { useState } from 'react'
import type { PaperFormat } from '#core/papers/savePaper.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Day } from '#lib/day.ts'
import { createLink } from '../records/links.ts'
import { templates } from '../records/templates.ts'

/** The page's own. */
const usualColor = '#1d4ed8'

interface PublicLinkDialogProps {
  workspaceId: string
  onMade: (linkId: string) => void
  onClose: () => void
}

export function PublicLinkDialog({ workspaceId, onMade, onClose }: PublicLinkDialogProps) {
  const { rows } = templates.useList(workspaceId)
  const [templateId, setTemplateId] = useState<string>()
  const [title, setTitle] = useState('')
  const [format, setFormat] = useState<PaperFormat>('pdf')
  const [password, setPassword] = useState('')
  const [uses, setUses] = useState('')
  const [until, setUntil] = useState<Day | null>(null)
  const [asksEmail, setAsksEmail] = useState(true)
  const [color, setColor] = useState(usualColor)
  const [thanks, setThanks] = useState('')
  const [told, setTold] = useState('')
  const submit = async () => {
    if (!templateId) return { template: 'Pick a template' }
    const { id } = await createLink({
      template_id: templateId,
      workspace_id: workspaceId,
      title: title.trim() || undefined,
      output_format: format,
      collect_email: asksEmail,
      password: password || null,
      max_uses: Number.parseInt(uses, 10) || null,
      // To the end of that day, where whoever sets it is.
      expires_at: until && new Date(`${until}T23:59:59`).toISOString(),
      brand_color: color === usualColor ? null : color,
      thank_you_message: thanks.trim() || null,
      notify_emails: told.split(/[\s,]+/).filter(Boolean),
    })
    onMade(id)
  }
  return (
    <FormDialog
      title="New public link"
      submitLabel="Create link"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Template" name="template" className="col-span-2">
        <Combobox
          value={templateId ?? null}
          placeholder="Pick a template…"
          options={rows.map(({ id, title: text }) => ({ value: id, text }))}
          onValueChange={setTemplateId}
        />
      </Field>
      <Field label="Title for visitors" optional>
        <Input dir="auto" maxLength={300} value={title} onValueChange={setTitle} />
      </Field>
      <Field label="They get">
        <Select
          value={format}
          onValueChange={setFormat}
          options={[
            { value: 'pdf', label: 'A PDF' },
            { value: 'docx', label: 'A Word file' },
            { value: 'html', label: 'A web page' },
          ]}
        />
      </Field>
      <Field label="Password" optional>
        <Input
          type="password"
          autoComplete="new-password"
          value={password}
          onValueChange={setPassword}
        />
      </Field>
      <Field label="Most uses" optional>
        <NumericInput value={uses} step="1" onChange={(value) => setUses(String(value))} />
      </Field>
      <Field label="Until" optional>
        <DatePicker value={until} onValueChange={setUntil} />
      </Field>
      <FieldGroup label="Colour">
        <ColorButton label="Colour" value={color} onChange={setColor} />
      </FieldGroup>
      <Field label="Tell of each document" optional className="col-span-2" help="E-mail addresses.">
        <Input value={told} placeholder="legal@example.com" onValueChange={setTold} />
      </Field>
      <Field label="Thank-you message" optional className="col-span-2">
        <Textarea
          dir="auto"
          rows={2}
          maxLength={2000}
          value={thanks}
          onChange={({ target }) => setThanks(target.value)}
        />
      </Field>
      <Checkbox
        className="col-span-2"
        label="Ask visitors for their e-mail"
        checked={asksEmail}
        onCheckedChange={setAsksEmail}
      />
    </FormDialog>
  )
}
