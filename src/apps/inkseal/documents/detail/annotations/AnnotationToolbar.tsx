import { Palette, UserRound } from 'lucide-react'
import { useState } from 'react'
import { ColorChoice } from '#core/tags/ColorChoice.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { annotatingTools, annotationColors } from './annotationTools.ts'

interface AnnotationToolbarProps {
  activeTool: string | null
  activeColor: string
  isMineOnly: boolean
  count: number
  onToolChange: (tool: string | null) => void
  onColorChange: (color: string) => void
  onMineOnlyChange: (isMineOnly: boolean) => void
}

export function AnnotationToolbar({
  activeTool,
  activeColor,
  isMineOnly,
  count,
  onToolChange,
  onColorChange,
  onMineOnlyChange,
}: AnnotationToolbarProps) {
  const [showsColors, setShowsColors] = useState(false)
  return (
    <div className="flex flex-col gap-2">
      <div role="toolbar" aria-label="Annotations" className="flex items-center gap-1">
        {annotatingTools.map(({ id, label, icon: Icon }) => (
          <button
            key={id}
            type="button"
            aria-pressed={activeTool === id}
            onClick={() => onToolChange(activeTool === id ? null : id)}
            className={cn(
              'flex h-8 items-center gap-1.5 rounded-md px-2.5 hover:bg-accent',
              activeTool === id && 'bg-primary-tint text-primary hover:bg-primary-tint',
            )}
          >
            <Icon aria-hidden className="size-4" /> {label}
          </button>
        ))}
        <IconButton
          icon={Palette}
          label="Color"
          aria-expanded={showsColors}
          style={{ color: `color-mix(in oklab, ${activeColor} 75%, var(--foreground))` }}
          onClick={() => setShowsColors(!showsColors)}
        />
        <IconButton
          icon={UserRound}
          label={isMineOnly ? 'Show all' : 'My annotations only'}
          aria-pressed={isMineOnly}
          className={isMineOnly ? 'bg-primary-tint text-primary' : ''}
          onClick={() => onMineOnlyChange(!isMineOnly)}
        />
        {count > 0 && <Badge className="ml-auto">{count}</Badge>}
      </div>
      {showsColors && (
        <ColorChoice
          colors={Object.keys(annotationColors)}
          names={annotationColors}
          value={activeColor}
          onChange={(color) => {
            onColorChange(color)
            setShowsColors(false)
          }}
        />
      )}
    </div>
  )
}
