import { cn } from '#core/ui/cn.ts'
import { typeGroupColors, typeIcon } from './typeIcons.ts'

/** The icon of a question's type, in the colour of its group. */
export function TypeTile({ type, className }: { type: string; className?: string }) {
  const Icon = typeIcon(type)
  return (
    <span
      aria-hidden
      className={cn(
        'grid size-6 shrink-0 place-items-center rounded-sm',
        typeGroupColors(type),
        className,
      )}
    >
      <Icon className="size-3.5" />
    </span>
  )
}
