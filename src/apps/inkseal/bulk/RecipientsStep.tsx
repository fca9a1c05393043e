import { Download, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { isEmail } from '#lib/email.ts'
import { readTextFile } from '#lib/tables/decodeText.ts'
import { plural } from '#lib/text.ts'
import {
  addRecipients,
  type BulkRecipient,
  readRecipients,
  SAMPLE_RECIPIENT_CSV,
} from './recipients.ts'

interface RecipientsStepProps {
  recipients: readonly BulkRecipient[]
  onChange: (recipients: readonly BulkRecipient[]) => void
}

/** Who gets an agreement: from a file, from a pasted list, or one by one. */
export function RecipientsStep({ recipients, onChange }: RecipientsStepProps) {
  const [left, setLeft] = useState<readonly string[]>([])
  const [pasted, setPasted] = useState('')
  const [name, setName] = useState('')
  const [email, setEmail] = useState('')

  const take = (text: string) => {
    const list = readRecipients(text)
    setLeft(list.left)
    const next = addRecipients(recipients, list.recipients)
    const replaced = recipients.length + list.recipients.length - next.length
    if (replaced > 0) toast.info(`${plural(replaced, 'row')} replaced by the newer list`)
    if (list.recipients.length > 0) onChange(next)
    return list.recipients.length > 0
  }
  const add = () => {
    if (!isEmail(email.trim())) return { email: 'Enter a complete address.' }
    const added = { id: crypto.randomUUID(), name: name.trim(), email: email.trim() }
    onChange(addRecipients(recipients, [{ ...added, status: 'pending' }]))
    setName('')
    setEmail('')
  }

  return (
    <div className="flex flex-col gap-4">
      <FileDrop
        accept=".csv,text/csv"
        title="Drop a CSV file here, or choose one"
        hint="With the columns Name and Email. Further columns fill the fields of the same label."
        onFiles={async ([file]) => {
          if (file) take(await readTextFile(file))
        }}
      />
      <div className="flex items-start gap-4">
        <Collapsible title="Paste a list" className="flex-1">
          <Textarea
            aria-label="List to paste"
            placeholder={SAMPLE_RECIPIENT_CSV}
            value={pasted}
            onChange={(event) => setPasted(event.target.value)}
          />
          <Button
            variant="outline"
            size="sm"
            className="mt-2"
            disabled={!pasted.trim()}
            onClick={() => take(pasted) && setPasted('')}
          >
            Add these
          </Button>
        </Collapsible>
        <Button
          variant="ghost"
          size="sm"
          onClick={() => saveTextFile('recipients.csv', SAMPLE_RECIPIENT_CSV, 'text/csv')}
        >
          <Download aria-hidden /> Sample file
        </Button>
      </div>
      {left.length > 0 && (
        <Notice
          tone="warning"
          title={`${plural(left.length, 'row')} left out: a name or a usable address is missing.`}
        >
          <ul>
            {left.slice(0, 5).map((row, i) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows of a file have no key and stay in order
              <li key={i}>{row}</li>
            ))}
            {left.length > 5 && <li>…</li>}
          </ul>
        </Notice>
      )}
      <section aria-label="Recipients" className="rounded-lg border bg-card">
        <h3 className="border-b px-3 py-2 font-medium">{plural(recipients.length, 'recipient')}</h3>
        {recipients.length > 0 && (
          <ul className="max-h-80 divide-y overflow-y-auto">
            {recipients.map((each) => (
              <li key={each.id} className="flex min-h-9 items-center gap-3 px-3">
                <span className="w-48 shrink-0 truncate font-medium">{each.name}</span>
                <span className="w-64 shrink-0 truncate text-muted-foreground">{each.email}</span>
                <span className="min-w-0 flex-1 truncate text-muted-foreground text-xs">
                  {Object.values(each.customFields ?? {}).join(' · ')}
                </span>
                <IconButton
                  icon={X}
                  size="icon-sm"
                  label={`Remove ${each.name}`}
                  onClick={() => onChange(recipients.filter(({ id }) => id !== each.id))}
                />
              </li>
            ))}
          </ul>
        )}
        <Form onSubmit={add} className="flex-row gap-2 border-t p-2">
          <Input
            aria-label="Name"
            placeholder="Name"
            value={name}
            onValueChange={(next: string) => setName(next)}
          />
          <Input
            aria-label="Email"
            type="email"
            placeholder="Email"
            value={email}
            onValueChange={(next: string) => setEmail(next)}
          />
          <Button type="submit" variant="outline" disabled={!name.trim() || !email.trim()}>
            <Plus aria-hidden /> Add
          </Button>
        </Form>
      </section>
    </div>
  )
}
