import { X } from 'lucide-react'

interface TagChipProps {
  name: string
  color: string
  onRemove?: () => unknown
}

export const TagDot = ({ color }: { color: string }) => (
  <span aria-hidden className="size-2 shrink-0 rounded-full" style={{ background: color }} />
)

export function TagChip({ name, color, onRemove }: TagChipProps) {
  return (
    <span className="inline-flex h-5 max-w-40 items-center gap-1.5 rounded-sm border bg-card px-1.5 text-xs">
      <TagDot color={color} />
      <span className="truncate">{name}</span>
      {onRemove && (
        <button
          type="button"
          aria-label={`Remove tag ${name}`}
          onClick={onRemove}
          className="-mr-1 grid size-4 place-items-center rounded-sm text-muted-foreground hover:bg-accent hover:text-foreground"
        >
          <X aria-hidden className="size-3" />
        </button>
      )}
    </span>
  )
}
