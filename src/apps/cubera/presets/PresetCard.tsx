import { Check, Trash2 } from 'lucide-react'
import type { BlockPreset } from '#core/blockLibrary/blockPresets.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { iconOf } from '../icons.ts'

interface PresetCardProps {
  preset: BlockPreset
  onApply: () => void
  onDelete?: () => void
  /** For a moment after it was applied. */
  isApplying: boolean
}

export function PresetCard({ preset, onApply, onDelete, isApplying }: PresetCardProps) {
  const { name, description, isBuiltIn, createdAt } = preset
  const Icon = iconOf(preset.icon, 'preset')
  const remove = async () => {
    const isSure = await confirm({
      title: 'Delete Preset',
      description: `Are you sure you want to delete "${name}"? This action cannot be undone.`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) onDelete?.()
  }
  return (
    <li className="flex flex-col rounded-lg border bg-card p-4">
      <div className="flex items-center gap-2">
        <Icon aria-hidden className="size-4 shrink-0 text-primary" />
        <h4 className="min-w-0 flex-1 truncate font-medium">{name}</h4>
        {isBuiltIn && <Badge>Built-in</Badge>}
      </div>
      <p className="mt-1 line-clamp-2 flex-1 text-muted-foreground text-xs">{description}</p>
      <div className="mt-3 flex items-center gap-1">
        <Button size="sm" variant="outline" disabled={isApplying} onClick={onApply}>
          {isApplying && <Check aria-hidden />}
          {isApplying ? 'Applied' : 'Apply'}
        </Button>
        <span className="flex-1 text-right text-muted-foreground text-xs">
          {!isBuiltIn && timeAgo(createdAt, new Date())}
        </span>
        {onDelete && (
          <IconButton icon={Trash2} size="icon-sm" label={`Delete ${name}`} onClick={remove} />
        )}
      </div>
    </li>
  )
}
