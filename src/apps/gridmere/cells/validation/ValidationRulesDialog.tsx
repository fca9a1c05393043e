import { ShieldCheck } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { optionOf } from '#lib/databases/model.ts'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'
import type { ValidationRule } from '#lib/databases/validation.ts'
import { readList, readObject } from '#lib/read.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { useColumnValidation } from './cellChecks.ts'
import { kindsFor } from './ruleKinds.ts'
import { ValidationRuleCard } from './ValidationRuleCard.tsx'

interface ValidationRulesDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  property: PropertyRecord
  onUpdateProperty: (id: string, changes: { options: unknown }) => Promise<void>
}

/** The rules that the cells of a column should keep to. They mark mistakes, and never refuse one. */
export function ValidationRulesDialog({ property, ...props }: ValidationRulesDialogProps) {
  return <RulesOfColumn key={property.id} property={property} {...props} />
}

function RulesOfColumn({
  open,
  onOpenChange,
  property,
  onUpdateProperty,
}: ValidationRulesDialogProps) {
  const stored = readObject(optionOf(property, 'validation'))
  const [rules, setRules] = useState(readList(stored.rules) as ValidationRule[])
  const [strict, setStrict] = useState(stored.strict === true)
  const [isSaving, setSaving] = useState(false)
  const { slowColumns } = useColumnValidation(useSheet().databaseId)
  const left = kindsFor(
    property.type,
    rules.map(({ type }) => type),
  )

  const save = async () => {
    const { validation: _, ...options } = readObject(property.options)
    const validation = { rules, strict, showErrors: true }
    setSaving(true)
    try {
      await onUpdateProperty(property.id, {
        options: rules.length ? { ...options, validation } : options,
      })
      onOpenChange(false)
    } catch (error) {
      console.error('Failed to save validation rules:', error)
    } finally {
      setSaving(false)
    }
  }
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={
        <span className="flex items-center gap-2">
          <ShieldCheck aria-hidden className="size-5 text-muted-foreground" />
          Validation — {property.name}
        </span>
      }
    >
      <DialogBody className="gap-3">
        {slowColumns.includes(property.name) && (
          <Notice tone="warning">
            The pattern takes too long for this column’s cells, so it isn’t applied. Write a simpler
            one.
          </Notice>
        )}
        {rules.length === 0 && (
          <EmptyState
            icon={ShieldCheck}
            title="No validation rules yet"
            description="Add rules to enforce data quality"
          />
        )}
        {rules.map((rule) => (
          <ValidationRuleCard
            key={rule.id}
            rule={rule}
            ruleType={rule.type}
            onChange={(changes) =>
              setRules(rules.map((each) => (each.id === rule.id ? { ...each, ...changes } : each)))
            }
            onRemove={() => setRules(rules.filter(({ id }) => id !== rule.id))}
          />
        ))}
        {left.length > 0 && (
          <Select
            // A new one for each rule, which shows its placeholder again.
            key={rules.length}
            aria-label="Add validation rule"
            placeholder="Add validation rule..."
            options={left.map(([value, { label, description }]) => ({
              value,
              label: `${label} — ${description}`,
            }))}
            onValueChange={(type) =>
              setRules([...rules, { id: crypto.randomUUID(), type, enabled: true }])
            }
          />
        )}
        {rules.length > 0 && (
          <Switch
            label="Strict mode"
            description="Warn on save when cells have errors"
            checked={strict}
            onCheckedChange={setStrict}
          />
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <Button onClick={save} disabled={isSaving}>
          Save rules
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
