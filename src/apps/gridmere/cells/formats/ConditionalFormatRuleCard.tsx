import { ChartBarBig, Highlighter, Palette, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { ConditionalFormatRule } from '#lib/databases/conditionalFormats.ts'
import { ColorScaleEditor, DataBarEditor, HighlightEditor, IconSetEditor } from './RuleEditors.tsx'

export const ruleTypes: Record<ConditionalFormatRule['type'], { label: string; icon: ReactNode }> =
  {
    highlight: { label: 'Highlight', icon: <Highlighter aria-hidden className="size-4" /> },
    colorScale: { label: 'Color Scale', icon: <Palette aria-hidden className="size-4" /> },
    dataBar: { label: 'Data Bar', icon: <ChartBarBig aria-hidden className="size-4" /> },
    iconSet: { label: 'Icon Set', icon: <span aria-hidden>🔴</span> },
  }

interface ConditionalFormatRuleCardProps {
  rule: ConditionalFormatRule
  /** The column's name; none when the column is gone. */
  columnName: string | undefined
  /** The grip that moves it. */
  handle: ReactNode
  isExpanded: boolean
  onToggle: () => void
  onChange: (changes: Partial<Pick<ConditionalFormatRule, 'enabled' | 'config'>>) => void
  onDelete: () => void
}

export function ConditionalFormatRuleCard({
  rule,
  columnName,
  handle,
  isExpanded,
  onToggle,
  onChange,
  onDelete,
}: ConditionalFormatRuleCardProps) {
  const { label, icon } = ruleTypes[rule.type]
  const change = (config: ConditionalFormatRule['config']) => onChange({ config })
  const name = columnName ?? 'Unknown column'
  return (
    <div className="mb-2 rounded-lg border bg-card">
      <div className="flex h-11 items-center gap-2 px-2">
        {handle}
        <span className="grid w-5 place-items-center text-muted-foreground">{icon}</span>
        <span className="shrink-0 font-medium">{label}</span>
        <span className="min-w-0 flex-1 truncate text-muted-foreground">{name}</span>
        <Switch
          aria-label={`${label} of ${name}`}
          checked={rule.enabled}
          onCheckedChange={(enabled) => onChange({ enabled })}
        />
        <Button variant="ghost" size="sm" aria-expanded={isExpanded} onClick={onToggle}>
          {isExpanded ? 'Collapse' : 'Edit'}
        </Button>
        <IconButton icon={Trash2} label="Delete format" size="icon-sm" onClick={onDelete} />
      </div>
      {isExpanded && (
        <div className="flex flex-col gap-3 border-t p-3">
          {rule.type === 'colorScale' && (
            <ColorScaleEditor config={rule.config} onChange={change} />
          )}
          {rule.type === 'dataBar' && <DataBarEditor config={rule.config} onChange={change} />}
          {rule.type === 'iconSet' && <IconSetEditor config={rule.config} onChange={change} />}
          {rule.type === 'highlight' && <HighlightEditor config={rule.config} onChange={change} />}
        </div>
      )}
    </div>
  )
}
