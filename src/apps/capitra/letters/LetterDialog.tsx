/*
 * Writes a letter to the chosen investors and hands it to the server function that sends it. The
 * choice is split into those with an e-mail address and those without; only the first get the
 * letter, the others are named in a notice. For a single investor a template is filled in at once
 * and can be edited as it will read. For several the draft keeps its placeholders, and a preview
 * shows it filled in for the first who can be reached.
 */
import { useMemo, useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { fillLetter, letterProblem, mostLetters } from '#lib/fundraising/letters.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { useLetterTemplates } from './letterTemplates.ts'
import { useLetterValues } from './letterValues.ts'

interface LetterDialogProps {
  /**
   * Ids that lead to no investor are dropped, so the title and the counts go by those found.
   */
  investorIds: readonly string[]
  subject?: string
  body?: string
  onClose: () => void
}

/** A letter to one investor, filled in at once, or to several, for each of whom the server fills it in. */
export function LetterDialog({ investorIds, subject = '', body = '', onClose }: LetterDialogProps) {
  const { workspaceId, isSample, investorOf } = useFundraiseState()
  const templates = useLetterTemplates()
  const values = useLetterValues()
  const [templateId, setTemplateId] = useState<string | null>(null)
  // The subject and body given are only the beginning: once the dialog is open, other values for
  // them don't replace the draft.
  const [draft, setDraft] = useState({ subject, text: body })
  const investors = useMemo(
    () => investorIds.flatMap((id) => investorOf(id) ?? []),
    [investorIds, investorOf],
  )
  const reachable = investors.filter(({ email }) => email)
  const without = investors.filter(({ email }) => !email)
  // Set when exactly one investor was found, with or without an address. It decides between
  // filling in here and leaving the placeholders.
  const [only] = investors.length === 1 ? investors : []
  const fill = (text: string) => (only ? fillLetter(text, only, values) : text)
  const first = reachable[0]
  // Only for several, and only the text. It is shown further down where filling in changed
  // something.
  const preview = !only && first && fillLetter(draft.text, first, values)

  // Returns a message under the name of the field it belongs to, “subject” or “text”, and stops at
  // the first. Nothing is sent until the checks have passed.
  const send = async () => {
    if (!draft.subject.trim()) return { subject: 'What is it about?' }
    if (!draft.text.trim()) return { text: 'There is nothing in it yet.' }
    // Counts those who can be reached, not all who were chosen.
    if (reachable.length > mostLetters) {
      return { subject: `${mostLetters} letters go out at a time. Choose fewer investors.` }
    }
    // Subject and text are joined so that one check covers both. The values here have no link, as
    // its address isn't known in the dialog, so a plain word is passed for it. With nobody to
    // reach there is nothing to check, and the button is off anyway.
    const problem =
      first &&
      letterProblem(
        fillLetter(`${draft.subject}\n${draft.text}`, first, { ...values, link: 'link' }),
      )
    if (problem) return { text: problem }
    // Letters, activities and investors are named as changed, so what is shown of an investor is
    // included and not just the mail.
    await write({
      run: async () => {
        const { sent } = await callFunction('capitra-letter', {
          workspaceId: workspaceId ?? '',
          investorIds: reachable.map(({ id }) => id),
          subject: draft.subject,
          text: draft.text,
        })
        // Says how many the server reports as sent, which is known only from its answer. That is
        // why the message is made in here and not given to write as a fixed text.
        toast.success(sent === 1 ? 'Your letter is on its way' : `${sent} letters are on their way`)
      },
      changes: ['capitra_letters', 'capitra_activities', 'capitra_investors'],
    })
  }

  return (
    <FormDialog
      title={only ? `Write to ${only.name}` : `Write to ${counted(investors.length, 'investor')}`}
      description={only ? only.email : reachable.map(({ name }) => name).join(', ')}
      size="lg"
      submitLabel={reachable.length > 1 ? `Send ${reachable.length} letters` : 'Send'}
      canSubmit={!isSample && reachable.length > 0}
      onSubmit={send}
      onClose={onClose}
    >
      {isSample && (
        <Notice className="col-span-2" title="Samples get no mail">
          You can try the letter. It is sent from your own round.
        </Notice>
      )}
      {!isSample && without.length > 0 && (
        <Notice tone="warning" className="col-span-2">
          {without.map(({ name }) => name).join(', ')} {without.length === 1 ? 'has' : 'have'} no
          e-mail address.
        </Notice>
      )}
      <Field label="Begin with" className="col-span-2">
        <Select
          value={templateId}
          placeholder="Choose a template"
          onValueChange={(id) => {
            const template = templates.find((one) => one.id === id)
            setTemplateId(id)
            // Replaces both subject and text, also what was typed before. With one investor the
            // placeholders are filled in now, with several they stay for the server.
            if (template) setDraft({ subject: fill(template.subject), text: fill(template.body) })
          }}
          options={templates.map(({ id, name, category }) => ({
            value: id,
            label: name,
            detail: category,
          }))}
        />
      </Field>
      <Field label="Subject" name="subject" className="col-span-2">
        <Input
          value={draft.subject}
          onChange={({ target }) => setDraft({ ...draft, subject: target.value })}
        />
      </Field>
      <Field
        label="Text"
        name="text"
        className="col-span-2"
        help={
          only
            ? '{{link}} becomes the address at which they open the data room.'
            : '{{name}}, {{firm}} and {{link}}, which opens the data room, are filled in for each.'
        }
      >
        <Textarea
          rows={12}
          value={draft.text}
          onChange={({ target }) => setDraft({ ...draft, text: target.value })}
        />
      </Field>
      {preview && preview !== draft.text && (
        <details className="col-span-2">
          <summary className="cursor-pointer text-muted-foreground">
            As {first?.name} will read it
          </summary>
          <p className="mt-2 whitespace-pre-wrap rounded-md border bg-background p-3">{preview}</p>
        </details>
      )}
    </FormDialog>
  )
}
