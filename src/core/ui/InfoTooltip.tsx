import { Info } from 'lucide-react'
import { cn } from './cn.ts'
import { Tooltip } from './Tooltip.tsx'

export interface GlossaryEntry {
  title: string
  definition: string
  example?: string
}

interface InfoTooltipProps {
  /** Nothing is shown for a term that no glossary knows. */
  entry: GlossaryEntry | undefined
  side?: 'top' | 'right' | 'bottom' | 'left'
  /** Of the icon, in pixels. */
  size?: number
  className?: string
}

/** Explains a term where it stands. */
export function InfoTooltip({ entry, side = 'top', size = 13, className }: InfoTooltipProps) {
  if (!entry) return null
  const { title, definition, example } = entry
  return (
    <Tooltip
      side={side}
      delay={200}
      content={
        <span className="flex max-w-64 flex-col gap-1 py-0.5">
          <strong className="font-semibold">{title}</strong>
          <span>{definition}</span>
          {example && <em className="mt-1 border-background/25 border-t pt-1.5">{example}</em>}
        </span>
      }
    >
      <button
        type="button"
        aria-label={`Info: ${title}`}
        aria-description={definition}
        className={cn(
          'inline-flex rounded-full align-middle text-muted-foreground hover:text-foreground',
          className,
        )}
      >
        <Info aria-hidden style={{ width: size, height: size }} />
      </button>
    </Tooltip>
  )
}
