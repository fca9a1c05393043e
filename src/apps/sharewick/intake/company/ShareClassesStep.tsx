import { Plus, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { newShareClass, type SetupShareClass } from './companySetup.ts'

const types = [
  { value: 'common', label: 'Common' },
  { value: 'preferred', label: 'Preferred' },
  { value: 'option_pool', label: 'Option pool' },
]

interface ShareClassesStepProps {
  shareClasses: SetupShareClass[]
  onChange: (shareClasses: SetupShareClass[]) => void
}

export function ShareClassesStep({ shareClasses, onChange }: ShareClassesStepProps) {
  const addButton = useRef<HTMLButtonElement>(null)
  const [addedId, setAddedId] = useState<string>()
  return (
    <Section
      title="Share Classes"
      description="The first one is what the initial shareholders get."
    >
      {shareClasses.map((shareClass, i) => {
        const set = (change: Partial<SetupShareClass>) =>
          onChange(
            shareClasses.map((each) => (each === shareClass ? { ...each, ...change } : each)),
          )
        const isPool = shareClass.class_type === 'option_pool'
        return (
          <Card key={shareClass.id}>
            <header className="mb-3 flex min-h-7 items-center justify-between">
              <h3 className="font-medium">Class {i + 1}</h3>
              {shareClasses.length > 1 && (
                <IconButton
                  icon={Trash2}
                  label={`Remove class ${i + 1}`}
                  size="icon-sm"
                  onClick={() => {
                    onChange(shareClasses.filter((each) => each !== shareClass))
                    addButton.current?.focus()
                  }}
                />
              )}
            </header>
            <div className="grid grid-cols-3 max-sm:grid-cols-2 items-start gap-4">
              <Field label="Name *">
                <Input
                  placeholder="Common"
                  autoFocus={shareClass.id === addedId}
                  value={shareClass.name}
                  onValueChange={(name) => set({ name })}
                />
              </Field>
              <Field label="Type">
                <Select
                  options={types}
                  value={shareClass.class_type}
                  onValueChange={(class_type) => set({ class_type })}
                />
              </Field>
              <Field
                name={`class.${shareClass.id}.authorized_shares`}
                label={isPool ? 'Size' : 'Authorized shares'}
              >
                <NumericInput
                  value={shareClass.authorized_shares}
                  onChange={(authorized_shares) => set({ authorized_shares })}
                />
              </Field>
              {!isPool && (
                <>
                  <Field name={`class.${shareClass.id}.price_per_share`} label="Price per share">
                    <NumericInput
                      step="any"
                      value={shareClass.price_per_share}
                      onChange={(price_per_share) => set({ price_per_share })}
                    />
                  </Field>
                  <Field name={`class.${shareClass.id}.votes_per_share`} label="Votes per share">
                    <NumericInput
                      value={shareClass.votes_per_share}
                      onChange={(votes_per_share) => set({ votes_per_share })}
                    />
                  </Field>
                  {shareClass.class_type === 'preferred' && (
                    <Field
                      name={`class.${shareClass.id}.liquidation_preference`}
                      label="Liquidation preference"
                    >
                      <NumericInput
                        step="any"
                        suffix="×"
                        value={shareClass.liquidation_preference}
                        onChange={(liquidation_preference) => set({ liquidation_preference })}
                      />
                    </Field>
                  )}
                </>
              )}
            </div>
          </Card>
        )
      })}
      <Button
        ref={addButton}
        variant="outline"
        className="self-start"
        onClick={() => {
          const added = newShareClass('', 'preferred')
          setAddedId(added.id)
          onChange([...shareClasses, added])
        }}
      >
        <Plus aria-hidden />
        Add class
      </Button>
    </Section>
  )
}
