/*
 * Takes the facts of a new ticket, optionally begun from a template, and stores it with
 * createTicket. The customer is either a known contact or typed name, e-mail and phone; choosing a
 * contact replaces those three fields with a line that shows who it is. A template fills the
 * ticket's values but leaves what somebody has already typed in the subject or description. On
 * submit, mistakes go back to the form by field name; without any, the ticket is created, the
 * template's use is counted and onCreated gets the new id.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { isEmail } from '#lib/email.ts'
import { fillTemplate } from '#lib/support/fillTemplate.ts'
import { statusWords, ticketChannels, ticketPriorities } from '#lib/support/ticket.ts'
import { KnownCustomers } from '../contacts/KnownCustomers.tsx'
import { TagField } from '../parts/TagField.tsx'
import type { Contact } from '../records/contacts.ts'
import { useHelpdesk } from '../records/desk.ts'
import { useTicketTemplates } from '../records/replyTools.ts'
import { createTicket } from '../records/tickets.ts'

interface NewTicketDialogProps {
  onCreated: (id: string) => void
  onClose: () => void
}

/** A ticket that somebody types for a customer, as while on the phone. */
export function NewTicketDialog({ onCreated, onClose }: NewTicketDialogProps) {
  const { workspaceId = '' } = useHelpdesk()
  const { templates, incrementUsage } = useTicketTemplates()
  // Only active templates are offered, and beginWith looks in this list too, so an inactive one
  // can't be applied.
  const offered = templates.filter(({ is_active }) => is_active)
  const [templateId, setTemplateId] = useState<string>()
  const [contact, setContact] = useState<Contact>()
  const [name, setName] = useState('')
  const [email, setEmail] = useState('')
  const [phone, setPhone] = useState('')
  const [values, setValues] = useState({
    subject: '',
    description: '',
    priority: 'medium',
    channel: 'phone',
    tags: [] as string[],
  })
  // What a template put there. Anything else was typed, perhaps while somebody spoke.
  const [prepared, setPrepared] = useState({ subject: '', description: '' })
  // Spreads the values of this render, so two calls in one handler would lose the first change.
  // Whoever changes several values must pass them together, as beginWith does.
  const set = (change: Partial<typeof values>) => setValues({ ...values, ...change })

  const beginWith = (id: string) => {
    const template = offered.find((each) => each.id === id)
    if (!template) return
    setTemplateId(id)
    // A chosen contact's name goes before a typed one. A blank typed name becomes undefined, not
    // an empty string, so that fillTemplate is told there is no customer name.
    const fill = (text: string) =>
      fillTemplate(text, { customer: contact?.name ?? (name.trim() || undefined) })
    const next = {
      subject: fill(template.subject_template),
      description: fill(template.body_template),
    }
    // Takes the former template's text off the front and gives back the rest. With "Refund"
    // prepared and "Refund for May" in the field, that is "for May". If the field no longer begins
    // with the prepared text, all of it counts as typed. Before the first template the prepared
    // text is empty, so nothing is cut off.
    const typed = (key: keyof typeof next) =>
      (values[key].startsWith(prepared[key])
        ? values[key].slice(prepared[key].length)
        : values[key]
      ).trim()
    // Remembered for the next change of template; typed has to compare with the former texts, and
    // within this call it still does, since the state changes only with the next render.
    setPrepared(next)
    // A typed subject replaces the template's, while a typed description follows the template's
    // after a blank line. Priority, channel and tags are taken from the template whatever was set
    // before.
    set({
      subject: typed('subject') || next.subject,
      description: [next.description, typed('description')].filter(Boolean).join('\n\n'),
      priority: template.default_priority,
      channel: template.default_channel,
      tags: template.default_tags,
    })
  }

  return (
    <FormDialog
      title="New ticket"
      submitLabel="Create ticket"
      onClose={onClose}
      onSubmit={async () => {
        // The keys are the names of the fields below, so each message can be matched to its field.
        // One of contact, name or e-mail is enough to say who asks; a phone number alone is not.
        // An empty e-mail is fine, a malformed one is not.
        const mistakes = {
          subject: values.subject.trim() ? undefined : 'Say what it is about.',
          email:
            email.trim() && !isEmail(email.trim()) ? 'Write it like name@example.com.' : undefined,
          name: contact || name.trim() || email.trim() ? undefined : 'Who asks?',
        }
        if (mistakes.subject || mistakes.email || mistakes.name) return mistakes
        // A known contact is sent by id alone; otherwise the trimmed texts go along, even where
        // they are empty. If this rejects, neither the template's use is counted nor onCreated
        // called.
        const id = await createTicket(workspaceId, {
          ...values,
          contact: contact
            ? { id: contact.id }
            : { name: name.trim(), email: email.trim(), phone: phone.trim() },
        })
        // Not waited for, so that counting doesn't hold up the opening of the new ticket.
        if (templateId) void incrementUsage(templateId)
        onCreated(id)
      }}
    >
      {offered.length > 0 && (
        <Field label="Begin with" optional className="col-span-2">
          <Select
            placeholder="No template"
            value={templateId ?? null}
            onValueChange={beginWith}
            options={offered.map(({ id, name: label }) => ({ value: id, label }))}
          />
        </Field>
      )}
      {contact ? (
        <div className="col-span-2 flex items-center gap-2">
          <span className="min-w-0 flex-1 truncate">
            <span className="font-medium">{contact.name}</span>{' '}
            <span className="text-muted-foreground">{contact.email ?? contact.phone}</span>
          </span>
          <Button variant="ghost" size="sm" onClick={() => setContact(undefined)}>
            Someone else
          </Button>
        </div>
      ) : (
        <>
          <Field label="Customer" name="name">
            <Input value={name} onValueChange={setName} autoComplete="off" />
          </Field>
          <Field label="E-mail" name="email" optional>
            <Input value={email} onValueChange={setEmail} autoComplete="off" inputMode="email" />
          </Field>
          <KnownCustomers
            search={email.trim() || name.trim() || phone.trim()}
            onChoose={(chosen) => {
              // The e-mail check on submit also runs with a contact chosen. A half-typed address
              // left behind would stop the form with a mistake in a field that is no longer on
              // screen, so it is emptied here.
              setContact(chosen)
              setName('')
              setEmail('')
            }}
          />
          <Field label="Phone" optional>
            <Input value={phone} onValueChange={setPhone} autoComplete="off" />
          </Field>
        </>
      )}
      <Field label="Came by">
        <Select
          value={values.channel}
          onValueChange={(channel) => set({ channel })}
          options={ticketChannels.map((value) => ({ value, label: statusWords(value) }))}
        />
      </Field>
      <Field label="Subject" name="subject" className="col-span-2">
        <Input value={values.subject} onValueChange={(subject) => set({ subject })} />
      </Field>
      <Field
        label="What they asked"
        help="For you and your colleagues. The customer doesn’t get it."
        optional
        className="col-span-2"
      >
        <Textarea
          value={values.description}
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>
      <Field label="Priority">
        <Select
          value={values.priority}
          onValueChange={(priority) => set({ priority })}
          options={ticketPriorities.map((value) => ({ value, label: statusWords(value) }))}
        />
      </Field>
      <Field label="Tags" optional>
        <TagField value={values.tags} onChange={(tags) => set({ tags })} />
      </Field>
    </FormDialog>
  )
}
