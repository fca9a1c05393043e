import { Highlighter, Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { DialogBody, DialogFooter, Sheet } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import type { ConditionalFormatRule } from '#lib/databases/conditionalFormats.ts'
import type { SheetDialogProps } from '../../workbook/sheetParts.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { ConditionalFormatRuleCard, ruleTypes } from './ConditionalFormatRuleCard.tsx'
import { useConditionalFormatRules } from './sheetFormats.ts'

/** All formats of the tab, the first that applies first. The cells behind follow at once. */
export default function FormatsPanel({ onClose }: SheetDialogProps) {
  const { data, view, databaseId, history } = useSheet()
  const { properties } = data
  const formats = useConditionalFormatRules(databaseId, history)
  const { rules, query } = formats
  const [expanded, setExpanded] = useState<string>()
  const [propertyId, setPropertyId] = useState(view.activeCell?.property.id ?? properties[0]?.id)
  const add = (type: ConditionalFormatRule['type']) => {
    const rule = propertyId && formats.addRule(propertyId, type)
    if (rule) setExpanded(rule.id)
  }
  const clear = async () => {
    const agreed = await confirm({
      title: 'Delete all formats?',
      description: 'The cells of this tab go back to their plain look, for everyone.',
      confirmLabel: 'Delete all',
      destructive: true,
    })
    if (agreed) void formats.clearAllRules()
  }
  const nameOf = (id: string) => properties.find((each) => each.id === id)?.name
  return (
    <Sheet
      isLive
      open
      onOpenChange={onClose}
      title="Conditional formats"
      description="The first that applies to a cell decides its look."
    >
      <DialogBody className="gap-3">
        <div className="flex gap-2">
          <Select
            aria-label="Column"
            value={propertyId ?? null}
            onValueChange={setPropertyId}
            options={properties.map(({ id, name }) => ({ value: id, label: name }))}
            className="min-w-0 flex-1"
          />
          <DropdownMenu
            align="end"
            trigger={
              <Button>
                <Plus aria-hidden /> Add format
              </Button>
            }
          >
            {Object.entries(ruleTypes).map(([type, { label }]) => (
              <MenuItem key={type} onClick={() => add(type as ConditionalFormatRule['type'])}>
                {label}
              </MenuItem>
            ))}
          </DropdownMenu>
        </div>
        {query.error && !query.data && <LoadFailure error={query.error} onRetry={query.refetch} />}
        {query.data?.length === 0 && (
          <EmptyState
            icon={Highlighter}
            title="No formats yet"
            description="Let large amounts, late dates or empty cells light up by themselves."
          />
        )}
        <SortableList
          items={rules}
          itemId={({ id }) => id}
          itemName={(rule) => `${ruleTypes[rule.type].label} of ${nameOf(rule.propertyId)}`}
          onReorder={(items) => formats.reorderRules(items.map(({ id }) => id))}
        >
          {(rule, handle) => (
            <ConditionalFormatRuleCard
              rule={rule}
              columnName={nameOf(rule.propertyId)}
              handle={handle}
              isExpanded={expanded === rule.id}
              onToggle={() => setExpanded(expanded === rule.id ? undefined : rule.id)}
              onChange={(changes) => formats.updateRule(rule.id, changes)}
              onDelete={() => formats.deleteRule(rule.id)}
            />
          )}
        </SortableList>
      </DialogBody>
      {rules.length > 1 && (
        <DialogFooter>
          <Button variant="ghost" onClick={clear}>
            Delete all
          </Button>
        </DialogFooter>
      )}
    </Sheet>
  )
}
