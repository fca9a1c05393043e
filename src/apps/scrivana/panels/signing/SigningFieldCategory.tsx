import type { DragEvent } from 'react'
import { sum } from '#lib/number.ts'
import { FieldSettings } from './FieldSettings.tsx'
import type { FieldCategory, FieldConfig } from './fieldCategories.ts'
import { SigningFieldCard } from './SigningFieldCard.tsx'

interface SigningFieldCategoryProps {
  category: FieldCategory
  fieldCounts: Record<string, number>
  recipientColor?: string
  /** The kind whose settings are open. */
  expandedField: string | undefined
  fieldConfig: FieldConfig
  onConfigChange: (config: FieldConfig) => void
  onSingleClick: (type: string) => void
  onDoubleClick: (type: string, label: string) => void
  onInsert: (type: string, label: string, config: FieldConfig) => void
  onDragStart: (event: DragEvent, type: string, label: string) => void
  onCollapse: () => void
}

export function SigningFieldCategory({
  category: { title, icon: Icon, fields },
  fieldCounts,
  recipientColor,
  expandedField,
  fieldConfig,
  onConfigChange,
  onSingleClick,
  onDoubleClick,
  onInsert,
  onDragStart,
  onCollapse,
}: SigningFieldCategoryProps) {
  const total = sum(fields.map(({ type }) => fieldCounts[type] ?? 0))
  return (
    <section aria-label={title}>
      <h3 className="mb-1.5 flex items-center gap-1.5 font-medium text-muted-foreground text-xs uppercase tracking-wide">
        <Icon aria-hidden className="size-3.5" />
        {title}
        {total > 0 && <span className="ml-auto tabular-nums">{total}</span>}
      </h3>
      <div className="grid grid-cols-2 gap-1.5">
        {fields.map((field) => {
          const { type, label } = field
          const shared = { field, count: fieldCounts[type] ?? 0, recipientColor }
          return type === expandedField ? (
            <FieldSettings
              key={type}
              {...shared}
              fieldConfig={fieldConfig}
              onConfigChange={onConfigChange}
              onInsert={() => onInsert(type, fieldConfig.label.trim() || label, fieldConfig)}
              onCancel={onCollapse}
            />
          ) : (
            <SigningFieldCard
              key={type}
              {...shared}
              onSingleClick={() => onSingleClick(type)}
              onDoubleClick={() => onDoubleClick(type, label)}
              onDragStart={(event) => onDragStart(event, type, label)}
            />
          )
        })}
      </div>
    </section>
  )
}
