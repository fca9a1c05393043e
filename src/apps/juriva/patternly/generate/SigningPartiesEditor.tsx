/*
 * Edits the list of those who sign a document. The caller holds the list: adding, changing and
 * removing each build a new array for onChange, and the cards are drawn from what comes back as
 * `parties`. A party's key is set when it is added and cannot be edited here, since it also tells
 * React which card is which.
 */
import { Plus } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { SigningParty } from '#lib/templates/html.ts'

interface SigningPartiesEditorProps {
  parties: readonly SigningParty[]
  /**
   * Gets the whole new list each time, not just the party that changed.
   */
  onChange: (parties: SigningParty[]) => void
}

/** Who signs the document. */
export function SigningPartiesEditor({ parties, onChange }: SigningPartiesEditorProps) {
  const isEmpty = parties.length === 0
  const add = () => {
    // One more than the highest there is: after a removal, the number of parties may be taken.
    const numbers = parties.map(({ key }) => Number(/^party_(\d+)$/.exec(key)?.[1] ?? 0))
    // With party_1 and party_3 left, the length is 2 and the highest number 3, so the next key is
    // party_4. Keys of another form count as 0, and an empty list gives party_1.
    const key = `party_${Math.max(parties.length, ...numbers) + 1}`
    onChange([...parties, { key, name: '', email: '', role: '' }])
  }
  return (
    <div className="flex flex-col items-start gap-3">
      <p className="text-muted-foreground">
        {isEmpty
          ? 'This template doesn’t require signatures. You can add parties manually if needed.'
          : 'Add details for each signing party. A signature block will be appended to the generated document.'}
      </p>
      {parties.map((party, i) => {
        // `with` copies the array and replaces one place in it, so the list that was passed in
        // stays as it was. The spread keeps the fields that are not being changed, the key among
        // them.
        const edit = (changed: Partial<SigningParty>) =>
          onChange(parties.with(i, { ...party, ...changed }))
        // Removing compares the party objects themselves, so it does not depend on the index or on
        // the keys.
        return (
          <Card key={party.key} className="grid w-full grid-cols-3 gap-3 p-3 max-sm:grid-cols-1">
            <div className="col-span-full flex items-center justify-between">
              <Badge>{party.key}</Badge>
              <Button
                variant="ghost"
                size="sm"
                onClick={() => onChange(parties.filter((other) => other !== party))}
              >
                Remove
              </Button>
            </div>
            <Field label="Full name">
              <Input
                dir="auto"
                value={party.name}
                placeholder="Party name"
                onValueChange={(name) => edit({ name })}
              />
            </Field>
            <Field label="Email" optional>
              <Input
                type="email"
                value={party.email ?? ''}
                placeholder="name@example.com"
                onValueChange={(email) => edit({ email })}
              />
            </Field>
            <Field label="Role / title" optional>
              <Input
                dir="auto"
                value={party.role ?? ''}
                placeholder="e.g. CEO, Buyer, Disclosing Party"
                onValueChange={(role) => edit({ role })}
              />
            </Field>
          </Card>
        )
      })}
      <Button variant="outline" size="sm" disabled={parties.length >= 20} onClick={add}>
        <Plus aria-hidden /> {isEmpty ? 'Add signing party' : 'Add another party'}
      </Button>
    </div>
  )
}
