/*
 * Holds the form that makes a public link to a template or changes an existing one. Its fields
 * start from the link, or from defaults, and stay local until submit checks them and builds one
 * wish for both cases. A new link is made in a single createLink call, and its id is handed to
 * onMade. An existing one is updated directly, with a second call to createLink only when its
 * password changes.
 */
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
import { type Day, dayOf } from '#lib/day.ts'
import { isEmail } from '#lib/email.ts'
import { createLink, publicLinks, type TemplatePublicLink } from '../records/links.ts'
import { templates } from '../records/templates.ts'

/** The page's own. */
const usualColor = '#1d4ed8'

interface PublicLinkDialogProps {
  workspaceId: string
  /** The one that is changed. Whoever has it goes on with it. */
  link?: TemplatePublicLink
  /**
   * Called for a new link only; a changed one keeps its id.
   */
  onMade: (linkId: string) => void
  onClose: () => void
}

export function PublicLinkDialog({ workspaceId, link, onMade, onClose }: PublicLinkDialogProps) {
  const { rows } = templates.useList(workspaceId)
  // Undefined until a template is picked. For an existing link the picker is disabled, and the
  // update doesn't send the template either.
  const [templateId, setTemplateId] = useState(link?.template_id)
  const [title, setTitle] = useState(link?.title ?? '')
  const [format, setFormat] = useState((link?.output_format ?? 'pdf') as PaperFormat)
  // Starts empty for an existing link as well, so empty means "not typed", not "no password".
  const [password, setPassword] = useState('')
  // The checkbox for this shows only if the link already has a password; unticking it is how to
  // take the password away.
  const [hasPassword, setHasPassword] = useState(link?.require_password ?? false)
  // Kept as text, so that an empty field can mean no limit.
  const [uses, setUses] = useState(String(link?.max_uses ?? ''))
  const [until, setUntil] = useState<Day | null>(
    link?.expires_at ? dayOf(new Date(link.expires_at)) : null,
  )
  const [asksEmail, setAsksEmail] = useState(link?.collect_email ?? true)
  // A link without a colour of its own shows the usual one, and picking the usual one is stored as
  // null again.
  const [color, setColor] = useState(link?.brand_color ?? usualColor)
  const [thanks, setThanks] = useState(link?.thank_you_message ?? '')
  const [told, setTold] = useState(link?.notify_emails.join(', ') ?? '')
  // The keys of a returned object are the names of the fields they belong to: template, uses and
  // told. Nothing is sent while one of these checks fails.
  const submit = async () => {
    if (!templateId) return { template: 'Pick a template' }
    // Spaces, line breaks, commas and semicolons all separate, in any mix: "a, b; c" gives three
    // entries. filter(Boolean) drops the empty pieces that a separator at the start or end leaves.
    const notify_emails = told.split(/[\s,;]+/).filter(Boolean)
    const wrong = notify_emails.find((address) => !isEmail(address))
    if (wrong) return { told: `“${wrong}” is no e-mail address.` }
    // "0" would open it to everybody.
    if (uses && Number(uses) < 1) return { uses: 'At least 1, or nothing for no limit.' }
    // An empty limit parses to NaN and becomes null, "25" becomes 25. The end of the day has no
    // offset, so it is read in the browser's time zone: two hours ahead of UTC, it is stored as
    // 21:59:59Z of that day. Without a day it stays null.
    const wish = {
      output_format: format,
      collect_email: asksEmail,
      max_uses: Number.parseInt(uses, 10) || null,
      // To the end of that day, where whoever sets it is.
      expires_at: until && new Date(`${until}T23:59:59`).toISOString(),
      brand_color: color === usualColor ? null : color,
      thank_you_message: thanks.trim() || null,
      notify_emails,
    }
    // Kept apart from the wish because the plain update must not carry the password; it goes
    // through createLink alone.
    const place = { workspace_id: workspaceId, password: password || null }
    if (link) {
      await publicLinks.update({ id: link.id, ...wish, title: title.trim() || null })
      // With a password on the link, the box ticked and nothing typed, neither condition holds and
      // the present one stays. Typing one sends it. Unticking with nothing typed makes the two
      // flags differ, and null is sent.
      if (password || hasPassword !== link.require_password) {
        await createLink({ link_id: link.id, ...place })
      }
      return
    }
    // An empty title is left undefined here, while the update above sends null, which clears a
    // title stored earlier.
    const { id } = await createLink({
      template_id: templateId,
      ...place,
      ...wish,
      title: title.trim() || undefined,
    })
    onMade(id)
  }
  return (
    <FormDialog
      title={link ? 'Public link' : 'New public link'}
      submitLabel={link ? 'Save' : 'Create link'}
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Template" name="template" className="col-span-2">
        <Combobox
          value={templateId ?? null}
          disabled={Boolean(link)}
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
      {link?.require_password && (
        <Checkbox
          className="col-span-2"
          label="It has a password"
          checked={hasPassword}
          onCheckedChange={setHasPassword}
        />
      )}
      {(hasPassword || !link?.require_password) && (
        <Field
          label="Password"
          optional
          help={link?.require_password && 'Leave it empty to keep the present one.'}
        >
          <Input
            type="password"
            autoComplete="new-password"
            value={password}
            onValueChange={setPassword}
          />
        </Field>
      )}
      <Field label="Most uses" name="uses" optional>
        <NumericInput value={uses} step="1" onChange={(value) => setUses(String(value))} />
      </Field>
      <Field label="Until" optional>
        <DatePicker value={until} onValueChange={setUntil} />
      </Field>
      <FieldGroup label="Colour">
        <ColorButton label="Colour" value={color} onChange={setColor} />
      </FieldGroup>
      <Field
        label="Tell of each document"
        name="told"
        optional
        className="col-span-2"
        help="E-mail addresses."
      >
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
