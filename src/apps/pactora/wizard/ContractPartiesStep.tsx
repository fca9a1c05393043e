/*
 * Lets the wizard collect the parties to a contract, each with name, email, company and role. The
 * list belongs to the parent: this step only draws it and reports additions, removals and edits
 * through three callbacks. Parties have no id yet, so their position in the list is what tells
 * them apart throughout.
 */
import { Plus, UsersRound, X } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { partyRoles } from '#lib/contracts/contracts.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import type { WizardParty } from './contractForm.ts'
import { StepHeading } from './StepHeading.tsx'

/**
 * Built once when the module loads, as the roles do not depend on any party.
 */
export const roleOptions = optionsOf(partyRoles)

interface ContractPartiesStepProps {
  parties: readonly WizardParty[]
  onAdd: () => void
  /**
   * Positions count from 0 while the labels count from 1, so the button on "Party 2" calls this
   * with 1.
   */
  onRemove: (position: number) => void
  /**
   * Each field travels as a string, the role included, which is why one callback does for all
   * four.
   */
  onUpdate: (position: number, field: keyof WizardParty, value: string) => void
}

export function ContractPartiesStep({
  parties,
  onAdd,
  onRemove,
  onUpdate,
}: ContractPartiesStepProps) {
  // With positions as keys, removing the second of three parties turns the third into "Party 2"
  // under the key 1. The values still come out right because each input takes its value from the
  // party and keeps none itself; an input with state of its own would pass it on to the wrong
  // party. The email field is of type text with an email input mode, which brings up the fitting
  // keyboard without the browser's own email check. Its name carries the position, so that no two
  // parties share it.
  return (
    <>
      <StepHeading
        title="Contract Parties"
        hint="Add the parties involved in this contract. You can add more later."
      >
        <Button variant="outline" size="sm" onClick={onAdd}>
          <Plus aria-hidden /> Add Party
        </Button>
      </StepHeading>
      {parties.length === 0 && (
        <div className="flex flex-col items-center gap-2 rounded-lg border border-dashed p-8 text-center text-muted-foreground">
          <UsersRound aria-hidden className="size-5" />
          <p>No parties added yet. Click "Add Party" to get started.</p>
        </div>
      )}
      {parties.map((party, i) => (
        <fieldset
          // biome-ignore lint/suspicious/noArrayIndexKey: parties have nothing else to go by until they are stored.
          key={i}
          aria-label={`Party ${i + 1}`}
          className="rounded-lg border bg-card p-3"
        >
          <div className="mb-2 flex items-center justify-between">
            <Badge>{`Party ${i + 1}`}</Badge>
            <IconButton
              icon={X}
              size="icon-sm"
              label={`Remove party ${i + 1}`}
              onClick={() => onRemove(i)}
            />
          </div>
          <div className="grid grid-cols-2 gap-3 max-sm:*:col-span-2">
            <Field label="Name">
              <Input
                value={party.name}
                placeholder="Full name"
                onValueChange={(name) => onUpdate(i, 'name', name)}
              />
            </Field>
            <Field label="Email" name={`party-${i}-email`}>
              <Input
                type="text"
                inputMode="email"
                value={party.email}
                placeholder="name@company.com"
                onValueChange={(email) => onUpdate(i, 'email', email)}
              />
            </Field>
            <Field label="Company">
              <Input
                value={party.company}
                placeholder="Company name"
                onValueChange={(company) => onUpdate(i, 'company', company)}
              />
            </Field>
            <Field label="Role">
              <Select
                value={party.role}
                options={roleOptions}
                onValueChange={(role) => onUpdate(i, 'role', role)}
              />
            </Field>
          </div>
        </fieldset>
      ))}
    </>
  )
}
