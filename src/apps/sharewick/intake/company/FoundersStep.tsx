import { Plus, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { holderTypeOptions } from '../../stakeholders/holderOptions.ts'
import { exceedsAuthorized, founderTotal, newFounder, type SetupFounder } from './companySetup.ts'
import { ExtractedFieldReview } from './ExtractedFieldReview.tsx'

interface FoundersStepProps {
  founders: SetupFounder[]
  onChange: (founders: SetupFounder[]) => void
  /** 0 where there is no limit. */
  authorizedShares: number
}

export function FoundersStep({ founders, onChange, authorizedShares }: FoundersStepProps) {
  const set = (founder: SetupFounder, change: Partial<SetupFounder>) =>
    onChange(founders.map((each) => (each === founder ? { ...each, ...change } : each)))
  const addButton = useRef<HTMLButtonElement>(null)
  const [addedId, setAddedId] = useState<string>()
  return (
    <Section
      title="Founders & Initial Shareholders"
      description="Add the initial shareholders. You can add more later."
    >
      {exceedsAuthorized(founders, authorizedShares) && (
        <Notice tone="destructive">
          Total founder shares ({writeFigure(founderTotal(founders))}) exceed the company's
          authorized shares ({writeFigure(authorizedShares)}). Reduce founder allocations or
          increase authorized shares in the previous step.
        </Notice>
      )}
      {founders.map((founder, i) => {
        const review = (field: 'name' | 'email' | 'shares') => ({
          fieldKey: `founder.${founder.id}.${field}`,
          onReject: () => set(founder, { [field]: '' }),
          onRestore: (text: string) => set(founder, { [field]: text }),
        })
        return (
          <Card key={founder.id}>
            <header className="mb-3 flex min-h-7 items-center justify-between">
              <h3 className="font-medium">Shareholder {i + 1}</h3>
              {founders.length > 1 && (
                <IconButton
                  icon={Trash2}
                  label={`Remove shareholder ${i + 1}`}
                  size="icon-sm"
                  onClick={() => {
                    onChange(founders.filter((each) => each !== founder))
                    addButton.current?.focus()
                  }}
                />
              )}
            </header>
            <div className="grid grid-cols-2 items-start gap-4">
              <ExtractedFieldReview label="Name *" {...review('name')}>
                <Input
                  placeholder="Ada Lind"
                  autoFocus={founder.id === addedId}
                  value={founder.name}
                  onValueChange={(name) => set(founder, { name })}
                />
              </ExtractedFieldReview>
              <ExtractedFieldReview label="Email" {...review('email')}>
                <Input
                  type="email"
                  placeholder="ada@example.com"
                  value={founder.email}
                  onValueChange={(email) => set(founder, { email })}
                />
              </ExtractedFieldReview>
              <Field label="Type">
                <Select
                  options={holderTypeOptions}
                  value={founder.type}
                  onValueChange={(type) => set(founder, { type })}
                />
              </Field>
              <ExtractedFieldReview label="Shares" {...review('shares')}>
                <NumericInput
                  placeholder="4000000"
                  value={founder.shares}
                  onChange={(shares) => set(founder, { shares })}
                />
              </ExtractedFieldReview>
            </div>
          </Card>
        )
      })}
      <Button
        ref={addButton}
        variant="outline"
        className="self-start"
        onClick={() => {
          const added = newFounder()
          setAddedId(added.id)
          onChange([...founders, added])
        }}
      >
        <Plus aria-hidden />
        Add Shareholder
      </Button>
    </Section>
  )
}
